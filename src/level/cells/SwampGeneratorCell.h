#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the frog from which the swamp spreads. The frog breathes and is surrounded by mist.
class SwampGeneratorCell : public rt::Sprite {
protected:
    void onCreated() override;

private:
    void emitParticles();

    rt::SpritePtr mistLayer_;
    bool fieldHasFewFrogs_ = true;
};

} // namespace hollyfen
