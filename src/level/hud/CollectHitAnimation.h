#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A splash behind the icon of a target, shown when an item arrives there. Each target uses one object for all its hits.
class CollectHitAnimation : public rt::Owner {
public:
    static constexpr double ANIMATION_TIME = 0.3; // seconds

    explicit CollectHitAnimation(rt::Sprite& icon);
    ~CollectHitAnimation() override;
    void start(); // does nothing while the splash is playing

private:
    void burst();

    rt::Weak<rt::Sprite> icon_;
    rt::SpritePtr holder_;
    rt::PicturePtr splash_;
    bool playing_ = false;
};

} // namespace hollyfen
