#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A friend's picture on the map. If the friend is stuck at a level, the picture hangs in a web, shows a call for help and reacts
// to touches. The call is added to the layer `calls`, which lies above the pictures of all friends.
class FriendMapIcon : public Container {
public:
    enum State { JAMMED, NOT_JAMMED };
    static constexpr const char* TRIGGERED = "triggered"; // a tap on the picture or on the call, not a drag of the map

    FriendMapIcon(SocApiUserPtr user, rt::Sprite& calls) : friend_(std::move(user)), calls_(calls) {}
    const std::string& uid() const { return friend_->network_id; }
    void setState(State state);
    std::vector<rt::DisplayPtr> callForHelp() const; // web, speech bubble and text, which fade when help is sent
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
    rt::SpritePtr call_;   // speech bubble and text
    State state_ = JAMMED; // the layout is drawn for a stuck friend
    rt::DisplayObject *web_ = nullptr, *bubble_ = nullptr;
    rt::Point bubbleAt_; // original position in the layout
    double bubbleLeft_ = 0;
    std::shared_ptr<rt::Text> helpTxt_;
    rt::TimerId blink_ = 0;
    rt::Point pressedAt_; // where the touch began, in stage pixels
};

} // namespace hollyfen
