#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A friend's picture on the map. One who is stuck hangs in a web and calls for help; only then does it take touches.
class FriendMapIcon : public Container {
public:
    enum State { JAMMED, NOT_JAMMED };

    explicit FriendMapIcon(SocApiUserPtr user) : friend_(std::move(user)) {}
    const std::string& uid() const { return friend_->network_id; }
    void setState(State state);
    std::vector<rt::DisplayPtr> callForHelp() const; // web, bubble and words: what goes when the help is sent
    bool isTap(const rt::TouchEvent& event);         // give it every event of a touch; a drag of the map is none

protected:
    void created() override;
    std::string parseUIClass() const override { return "friend_map_icon"; }

private:
    void placeCall();
    void showCall(bool on);

    SocApiUserPtr friend_;
    State state_ = JAMMED; // as the layout shows it
    rt::DisplayObject *web_ = nullptr, *bubble_ = nullptr;
    rt::Point bubbleAt_; // in the layout
    double bubbleLeft_ = 0;
    std::shared_ptr<rt::Text> helpTxt_;
    rt::TimerId blink_ = 0;
    rt::Point pressedAt_; // stage pixels
};

} // namespace hollyfen
