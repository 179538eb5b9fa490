#pragma once

#include "gpu/Texture.h"

namespace hollyfen {

// Not built yet.
class Root3dAsset {
public:
    static constexpr const char* ATLAS_CRYSTALS_MAIN = "AtlasCrystalsMainNew";
    static constexpr const char* ATLAS_SUPER_EFFECTS = "AtlasSuperEffects";
    static constexpr const char* ATLAS_CLOUD = "AtlasCloud";
    static constexpr const char* ATLAS_BUG = "AtlasBug";
    static constexpr const char* ATLAS_ICONS = "AtlasIcons";
    static rt::AtlasPtr getAtlas(std::string_view) { return nullptr; }
};

} // namespace hollyfen
