#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a splash behind the icon of a target when a collected item arrives there. Create one object per target, and call start()
// for each item.
class CollectHitAnimation : public rt::CallbackOwner {
public:
    static constexpr double ANIMATION_TIME = 0.3; // seconds

    explicit CollectHitAnimation(rt::Sprite& icon);
    ~CollectHitAnimation() override;
    void start(); // does nothing while the previous splash is still visible

private:
    void showSparkles();

    rt::Weak<rt::Sprite> icon_;
    rt::SpritePtr splashHolder_;
    rt::PicturePtr splash_;
    bool isPlaying_ = false;
};

} // namespace hollyfen
