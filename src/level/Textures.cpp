#include "level/Textures.h"

namespace hollyfen {

const rt::TexturePtr& LevelPictures::one(std::string_view name) {
    const auto known = stills_.find(name);
    return known != stills_.end() ? known->second : stills_.emplace(name, textureOf(atlas_, name)).first->second;
}

const std::vector<rt::TexturePtr>& LevelPictures::frames(std::string_view prefix) {
    const auto known = clips_.find(prefix);
    return known != clips_.end() ? known->second : clips_.emplace(prefix, framesOf(atlas_, prefix)).first->second;
}

void LevelPictures::clear() {
    stills_.clear();
    clips_.clear();
}

} // namespace hollyfen
