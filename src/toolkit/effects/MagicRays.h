#pragma once

#include "runtime/display/Sprite.h"

#include <array>

namespace hollyfen {

// A burst of light rays that turns behind the content of a window: three rings of one picture. Made hidden.
class MagicRays : public rt::Sprite {
public:
    void show(); // fades in
    void hide();

protected:
    void created() override;

private:
    void turn();

    std::array<rt::SpritePtr, 3> rings_;
};

} // namespace hollyfen
