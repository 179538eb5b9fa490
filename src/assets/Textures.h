#pragma once

#include "runtime/gpu/Texture.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// These functions return textures from an atlas. If the atlas is missing, for example because the pictures have not been
// downloaded, the result is null or empty.
rt::TexturePtr textureOf(std::string_view atlas, std::string_view name);
std::vector<rt::TexturePtr> framesOf(std::string_view atlas, std::string_view prefix); // sorted by name

} // namespace hollyfen
