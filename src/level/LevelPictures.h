#pragma once

#include "assets/Textures.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// Caches textures of one atlas that a level needs often. The cache is cleared when the level ends.
class LevelPictures {
public:
    explicit constexpr LevelPictures(const char* atlas) : atlas_(atlas) {}
    const rt::TexturePtr& one(std::string_view name) const;
    const std::vector<rt::TexturePtr>& frames(std::string_view prefix) const;

private:
    const char* atlas_;
};

} // namespace hollyfen
