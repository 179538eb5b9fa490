#pragma once

#include "runtime/gpu/Texture.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// Textures from the atlases. The result is null or empty if the atlas is missing, for example in a game without downloaded
// pictures.
rt::TexturePtr textureOf(std::string_view atlas, std::string_view name);
std::vector<rt::TexturePtr> framesOf(std::string_view atlas, std::string_view prefix); // sorted by name

} // namespace hollyfen
