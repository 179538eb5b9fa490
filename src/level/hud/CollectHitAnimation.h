#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A splash behind the icon of a target when something arrives there. One serves all hits of a target.
class CollectHitAnimation : public rt::Owner {
public:
    static constexpr double ANIMATION_TIME = 0.3; // seconds

    explicit CollectHitAnimation(rt::Sprite& icon);
    ~CollectHitAnimation() override;
    void start(); // nothing while it plays

private:
    void burst();

    rt::Weak<rt::Sprite> icon_;
    rt::SpritePtr holder_;
    rt::PicturePtr splash_;
    bool playing_ = false;
};

} // namespace hollyfen
