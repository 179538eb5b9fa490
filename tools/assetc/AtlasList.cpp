#include "AtlasList.h"

#include <fmt/format.h>

namespace assetc {

std::vector<AtlasEntry> listedAtlases() {
    constexpr double everywhereLarge = 1, map = 0.68;
    std::vector<AtlasEntry> atlases{
        {"AtlasHelper", everywhereLarge},
        {"AtlasIcons", everywhereLarge},
        {"BossDamage", everywhereLarge},
        {"MapAssets", everywhereLarge},
        {"CloudsSprite", map},
        {"AtlasBoosterCat_new"},
        {"AtlasBoosterHand"},
        {"AtlasBoosterLocust"},
        {"AtlasBoosterLocust_new"},
        {"AtlasBoosterPick"},
        {"AtlasBoosterPick_new"},
        {"AtlasBoosterPlusOne_new"},
        {"AtlasBug"},
        {"AtlasCauldron"},
        {"AtlasCloud"},
        {"AtlasCrystalsMainNew"},
        {"AtlasMinesweeper"},
        {"AtlasParticles"},
        {"AtlasSuperEffects"},
        {"BossCellBack"},
        {"PopupBack_new"},
        {"WheelBack"},
        {"menu_landscape"},
        {"menu_portrait"},
    };
    for (int location = 1; location <= 15; ++location) {
        atlases.push_back({fmt::format("map_loc{}", location), map});
        atlases.push_back({fmt::format("map_loc{}_blur", location)});
    }
    return atlases;
}

} // namespace assetc
