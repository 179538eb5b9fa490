#pragma once

#include "assets/Textures.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// Loads textures from one atlas and caches them until the level ends. Use this class for textures that a level needs often.
class AtlasTextures {
public:
    explicit constexpr AtlasTextures(const char* atlas) : atlas_(atlas) {}
    const rt::TexturePtr& texture(std::string_view name) const;
    const std::vector<rt::TexturePtr>& frames(std::string_view prefix) const; // returns the textures of an animation

private:
    const char* atlas_;
};

} // namespace hollyfen
