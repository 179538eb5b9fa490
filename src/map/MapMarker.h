#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class SkelMapUser;

// The player on the map: their picture in a frame above a pointer. It hops when nobody has touched the screen for a while. Its
// figure stands still once it has left the stage, so the map makes a new marker on every entry.
class MapMarker : public rt::Sprite {
public:
    void loadMe(bool fromStore);
    void showPicture();  // the last one that was loaded; nothing before the first
    void destroyTimer(); // the wait for the hops begins anew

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
