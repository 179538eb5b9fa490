#include "level/AtlasTextures.h"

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

const rt::TexturePtr& AtlasTextures::texture(std::string_view name) const {
    auto& textures = levelPart<PictureCache>().atlases[atlas_].textures;
    auto cached = textures.find(name);
    if (cached == textures.end()) cached = textures.emplace(name, textureOf(atlas_, name)).first;
    return cached->second;
}

const std::vector<rt::TexturePtr>& AtlasTextures::frames(std::string_view prefix) const {
    auto& animations = levelPart<PictureCache>().atlases[atlas_].animationFrames;
    auto cached = animations.find(prefix);
    if (cached == animations.end()) cached = animations.emplace(prefix, framesOf(atlas_, prefix)).first;
    return cached->second;
}

} // namespace hollyfen
