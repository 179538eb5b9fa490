#pragma once

#include "runtime/gpu/Texture.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// These functions return null or an empty list if the atlas is missing.
rt::TexturePtr textureOf(std::string_view atlas, std::string_view name);
std::vector<rt::TexturePtr> framesOf(std::string_view atlas, std::string_view prefix); // sorted by name

} // namespace hollyfen
