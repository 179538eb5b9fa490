#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class SkelMapUser;

// Shows the player's picture at the player's level on the map. Hops if the player does not touch the screen for some seconds.
// Create a new marker whenever the player enters the map, because a marker that has left the stage cannot be animated again.
class MapMarker : public rt::Sprite {
public:
    // Loads the player's picture and shows it. `fromStore`: true to use only the picture that is stored on this device.
    void loadMe(bool fromStore);
    void showPicture();                        // shows the picture that was loaded last; does nothing if no picture was loaded
    void postponeHopping() { destroyTimer(); } // must be called when the player does something

protected:
    void onCreated() override;

private:
    void updateVipSticker();
    void createTimer();
    void destroyTimer(); // in spite of its name, restarts the timer that makes the marker hop
    void onIdle();
    void onRootTouch(rt::TouchEvent& event);

    std::shared_ptr<SkelMapUser> figure_;
    rt::SpritePtr avatar_;
    rt::Weak<rt::DisplayObject> vipSticker_;
    std::shared_ptr<rt::DelayedCall> idleTimer_;
};

} // namespace hollyfen
