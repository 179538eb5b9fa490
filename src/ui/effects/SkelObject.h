#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// Shows one armature. Not built yet.
class SkelObject : public rt::Sprite {
public:
    static void init() {} // once, before any of them is made
};

} // namespace hollyfen
