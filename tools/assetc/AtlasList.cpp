#include "AtlasList.h"

#include <fmt/format.h>

namespace assetc {

// Returns the names of all atlases that the game can open. An atlas is one texture that contains many pictures.
std::vector<AtlasEntry> gameAtlases() {
    // For devices with small screens, the pictures are scaled down. These are the scales of some atlases. All other atlases have
    // the default scale of AtlasEntry.
    constexpr double unscaled = 1, mapScale = 0.68;
    std::vector<AtlasEntry> atlases{
        {"AtlasHelper", unscaled},
        {"AtlasIcons", unscaled},
        {"BossDamage", unscaled},
        {"MapAssets", unscaled},
        {"CloudsSprite", mapScale},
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

    // The map consists of 15 locations. Each location has an atlas for the map, and an atlas with the background of its levels.
    for (int location = 1; location <= 15; ++location) {
        atlases.push_back({fmt::format("map_loc{}", location), mapScale});
        atlases.push_back({fmt::format("map_loc{}_blur", location)});
    }
    return atlases;
}

} // namespace assetc
