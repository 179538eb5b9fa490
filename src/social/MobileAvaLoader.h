#pragma once

#include "assets/Root3dAsset.h"
#include "level/Textures.h"
#include "runtime/data/Owner.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <functional>
#include <variant>

namespace hollyfen {

// The player's own picture: of the social profile, the stored one, or the game's. Not built yet.
class MobileAvaLoader {
public:
    using Picture = std::variant<rt::Bitmap, rt::TexturePtr>; // a photo, or the game's picture
    using Loaded = std::function<void(const Picture&)>;
    static void loadAva(rt::Owner*, const Loaded& callback) { callback(textureOf(Root3dAsset::ATLAS_ICONS, "defaultAvatar")); }
    static void loadFromSO(const Loaded& callback) { callback(textureOf(Root3dAsset::ATLAS_ICONS, "defaultAvatar")); }
};

} // namespace hollyfen
