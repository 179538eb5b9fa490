#pragma once

#include "assets/Textures.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// Pictures that a class shares during a level: looked up when they are first needed, forgotten with the level.
class LevelPictures {
public:
    explicit LevelPictures(const char* atlas) : atlas_(atlas) {}
    const rt::TexturePtr& one(std::string_view name);
    const std::vector<rt::TexturePtr>& frames(std::string_view prefix);
    void clear();

private:
    const char* atlas_;
    std::map<std::string, rt::TexturePtr, std::less<>> stills_;
    std::map<std::string, std::vector<rt::TexturePtr>, std::less<>> clips_;
};

} // namespace hollyfen
