#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A friend's picture on the map. A friend who is stuck on a level hangs in a spider's web and asks for help in a speech bubble.
class FriendMapIcon : public Container {
public:
    enum State { JAMMED, NOT_JAMMED };                    // JAMMED: the friend is stuck on a level
    static constexpr const char* TRIGGERED = "triggered"; // event: the player has tapped the picture or the speech bubble

    // `calls`: layer for the speech bubbles, in front of all friends' pictures
    FriendMapIcon(SocApiUserPtr user, rt::Sprite& calls) : friend_(std::move(user)), speechBubbleLayer_(calls) {}
    const std::string& uid() const { return friend_->network_id; }
    void setState(State state);
    // Lets a stuck friend ask for help again. The speech bubble blinks, and becomes visible at once.
    void askForHelpAgain() {
        setState(NOT_JAMMED); // ends the previous call for help
        setState(JAMMED);
    }
    // Returns the spider's web, the speech bubble and the bubble's text. These objects fade out when the friend gets help.
    std::vector<rt::DisplayObjectPtr> spiderWebAndSpeechBubble() const;
    void dispose() override;

protected:
    void onCreated() override;
    std::string parseUIClass() const override { return "friend_map_icon"; }

private:
    void createHelpText();
    void placeSpeechBubble();
    void alignSpeechBubbleHolder();
    void moveSpeechBubble(rt::Point place, double rotation);
    void setSpeechBubbleVisible(bool isVisible);
    void onTouch(rt::TouchEvent& event);

    SocApiUserPtr friend_;
    rt::Sprite& speechBubbleLayer_;    // the map's layer in front of all friends' pictures; contains `speechBubbleHolder_`
    rt::SpritePtr speechBubbleHolder_; // contains the speech bubble and its text
    State state_ = JAMMED;             // the initial state is JAMMED, because the layout shows the friend in a spider's web
    rt::DisplayObject *spiderWeb_ = nullptr, *speechBubble_ = nullptr;
    rt::Point speechBubblePosition_; // in the layout
    double speechBubbleLeft_ = 0;    // left edge of the speech bubble in the layout
    std::shared_ptr<rt::Text> helpTxt_;
    rt::TimerId blinkTimer_ = 0;
    rt::Point pressPoint_; // point at which the current touch began, in stage pixels
};

} // namespace hollyfen
