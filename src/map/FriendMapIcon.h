#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A friend's picture on the map. One who is stuck hangs in a web and calls for help; only then does it take touches. His call
// lies in `calls`, above the pictures of all.
class FriendMapIcon : public Container {
public:
    enum State { JAMMED, NOT_JAMMED };
    static constexpr const char* TRIGGERED = "triggered"; // a tap on him or on his call; a drag of the map is none

    FriendMapIcon(SocApiUserPtr user, rt::Sprite& calls) : friend_(std::move(user)), calls_(calls) {}
    const std::string& uid() const { return friend_->network_id; }
    void setState(State state);
    std::vector<rt::DisplayPtr> callForHelp() const; // web, bubble and words: what goes when the help is sent
    void dispose() override;

protected:
    void created() override;
    std::string parseUIClass() const override { return "friend_map_icon"; }

private:
    void placeCall();
    void showCall(bool on);
    void onTouch(rt::TouchEvent& event);

    SocApiUserPtr friend_;
    rt::Sprite& calls_;
    rt::SpritePtr call_;   // bubble and words
    State state_ = JAMMED; // as the layout shows it
    rt::DisplayObject *web_ = nullptr, *bubble_ = nullptr;
    rt::Point bubbleAt_; // in the layout
    double bubbleLeft_ = 0;
    std::shared_ptr<rt::Text> helpTxt_;
    rt::TimerId blink_ = 0;
    rt::Point pressedAt_; // stage pixels
};

} // namespace hollyfen
