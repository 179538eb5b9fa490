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
    static constexpr const char* ATLAS_HELPER = "AtlasHelper";
    static constexpr const char* POPUP_BACK = "PopupBack_new";
    static constexpr const char* WHEEL_BACK = "WheelBack";
    static constexpr const char* BOSS_CELL_BACK = "BossCellBack";
    static constexpr const char* MEGA_HARVEST_RAY = "MegaHarvestRay";
    static constexpr const char* MENU_LANDSCAPE = "menu_landscape";
    static constexpr const char* MENU_PORTRAIT = "menu_portrait";
    static constexpr const char* GRAY_FONT = "GrayFont";
    static constexpr const char* BARREL_FONT = "fontBarrel";
    static rt::AtlasPtr getAtlas(std::string_view) { return nullptr; }
};

} // namespace hollyfen
