#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class SkelMapUser;

// Marks the player's level on the map: the player's picture in a frame above a pointer. The marker hops if the screen has not
// been touched for a while. Its skeleton cannot be animated any more after leaving the stage, so a new marker is created every
// time the player enters the map.
class MapMarker : public rt::Sprite {
public:
    void loadMe(bool fromStore);
    void showPicture();  // shows the last loaded picture; does nothing if there is none
    void destroyTimer(); // restarts the wait for the next hops

protected:
    void created() override;

private:
    void updateVipSticker();
    void createTimer();
    void onIdle();
    void onRootTouch(rt::TouchEvent& event);

    std::shared_ptr<SkelMapUser> figure_;
    rt::SpritePtr avatar_;
    rt::Weak<rt::DisplayObject> vipSticker_;
    std::shared_ptr<rt::DelayedCall> idle_;
};

} // namespace hollyfen
