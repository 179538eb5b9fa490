#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The frog from which a swamp spreads, breathing in its mist.
class SwampGeneratorCell : public rt::Sprite {
protected:
    void created() override;

private:
    void emit();

    rt::SpritePtr mistPoint_;
    bool lively_ = true;
};

} // namespace hollyfen
