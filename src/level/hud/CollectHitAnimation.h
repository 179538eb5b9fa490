#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a splash behind a target's icon for each item that arrives. Create one object per target.
class CollectHitAnimation : public rt::Owner {
public:
    static constexpr double ANIMATION_TIME = 0.3; // seconds

    explicit CollectHitAnimation(rt::Sprite& icon);
    ~CollectHitAnimation() override;
    void start(); // does nothing while the previous splash is still visible

private:
    void burst();

    rt::Weak<rt::Sprite> icon_;
    rt::SpritePtr holder_;
    rt::PicturePtr splash_;
    bool playing_ = false;
};

} // namespace hollyfen
