/*
 * Declares a ground sprite whose cleanTexture() is called without an instance.
 */
#pragma once

#include "display/Sprite.h"

namespace hollyfen {

class GlassGround : public rt::Sprite {
public:
    static void cleanTexture();
};

} // namespace hollyfen
