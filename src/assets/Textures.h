#pragma once

#include "runtime/gpu/Texture.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// Pictures of the atlases. A game without pictures has no atlases; then these are empty.
rt::TexturePtr textureOf(std::string_view atlas, std::string_view name);
std::vector<rt::TexturePtr> framesOf(std::string_view atlas, std::string_view prefix); // in name order

} // namespace hollyfen
