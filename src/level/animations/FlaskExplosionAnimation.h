#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

namespace hollyfen {

// Base class for the explosions of flasks. Drops of the potion fly to the affected cells.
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
