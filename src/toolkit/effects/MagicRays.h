#pragma once

#include "runtime/display/Sprite.h"

#include <array>

namespace hollyfen {

// Light rays that rotate behind the content of a window. There are three rings, which consist of copies of the same picture.
// Hidden until `show` is called.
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
