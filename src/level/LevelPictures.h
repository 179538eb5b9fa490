#pragma once

#include "assets/Textures.h"

#include <string_view>
#include <vector>

namespace hollyfen {

// Pictures of one atlas that are needed again and again: looked up once, and forgotten with the level.
class LevelPictures {
public:
    explicit constexpr LevelPictures(const char* atlas) : atlas_(atlas) {}
    const rt::TexturePtr& one(std::string_view name) const;
    const std::vector<rt::TexturePtr>& frames(std::string_view prefix) const;

private:
    const char* atlas_;
};

} // namespace hollyfen
