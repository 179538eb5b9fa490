#include "assets/Textures.h"

#include "assets/Root3dAsset.h"

namespace hollyfen {

rt::TexturePtr textureOf(std::string_view atlas, std::string_view name) {
    const rt::AtlasPtr pictures = Root3dAsset::getAtlas(atlas);
    return pictures ? pictures->find(name) : nullptr;
}

std::vector<rt::TexturePtr> framesOf(std::string_view atlas, std::string_view prefix) {
    const rt::AtlasPtr pictures = Root3dAsset::getAtlas(atlas);
    return pictures ? pictures->findAll(prefix) : std::vector<rt::TexturePtr>();
}

} // namespace hollyfen
