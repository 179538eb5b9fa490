#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

namespace hollyfen {

// A flask is lifted, dropped and broken; its drops splash where they land.
class FlaskExplosionAnimation : public SpreadProjectilesAnimation {
public:
    using SpreadProjectilesAnimation::SpreadProjectilesAnimation;
    void start() override;

protected:
    void onProjectileFallCompleteHandler(rt::DisplayObject& projectile) override;
    virtual const char* getSplashPresetID() const = 0;

private:
    void breakFlask();
};

} // namespace hollyfen
