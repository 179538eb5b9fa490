#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The boss on its stand in the HUD. Not built yet.
class BossPanel {
public:
    explicit BossPanel(rt::Sprite* bossStand) : stand_(bossStand) {}
    void updateBossImage() {} // after every hit
    void shoot() {}
    rt::Point getTargetPoint() const { return stand_ ? stand_->toGlobal({}) : rt::Point(); } // stage pixels, as the next
    rt::Point getShotStartPoint() const { return getTargetPoint(); }
    void derstructor() {}

private:
    rt::Sprite* stand_;
};

} // namespace hollyfen
