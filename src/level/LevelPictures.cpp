#include "level/LevelPictures.h"

#include "level/LevelState.h"

#include <map>
#include <string>

namespace hollyfen {

namespace {

struct PictureCache : LevelPart {
    struct CachedAtlas {
        std::map<std::string, rt::TexturePtr, std::less<>> textures;
        std::map<std::string, std::vector<rt::TexturePtr>, std::less<>> animationFrames;
    };
    std::map<std::string_view, CachedAtlas> atlases;
};

} // namespace

const rt::TexturePtr& LevelPictures::texture(std::string_view name) const {
    auto& stills = levelPart<PictureCache>().atlases[atlas_].textures;
    const auto known = stills.find(name);
    return known != stills.end() ? known->second : stills.emplace(name, textureOf(atlas_, name)).first->second;
}

const std::vector<rt::TexturePtr>& LevelPictures::frames(std::string_view prefix) const {
    auto& clips = levelPart<PictureCache>().atlases[atlas_].animationFrames;
    const auto known = clips.find(prefix);
    return known != clips.end() ? known->second : clips.emplace(prefix, framesOf(atlas_, prefix)).first->second;
}

} // namespace hollyfen
