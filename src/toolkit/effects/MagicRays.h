#pragma once

#include "runtime/display/Sprite.h"

#include <array>

namespace hollyfen {

// Light rays that rotate behind the content of a window. The rays form three rings. They are invisible until `show` is called.
class MagicRays : public rt::Sprite {
public:
    void show(); // the rays fade in
    void hide();

protected:
    void onCreated() override;

private:
    void rotateRings();

    std::array<rt::SpritePtr, 3> rings_;
};

} // namespace hollyfen
