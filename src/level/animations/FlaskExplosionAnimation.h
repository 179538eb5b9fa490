#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

namespace hollyfen {

// Base class for the explosions of flasks. The flask rises, falls back and breaks. Drops of its potion fly to the affected cells
// and splash there.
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
