#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <map>
#include <string>
#include <string_view>

namespace hollyfen {

// Loads and unloads the installed texture atlases and bitmap fonts. An atlas is loaded when it is used for the first time.
class Root3dAsset {
public:
    static constexpr const char* MENU_LANDSCAPE = "menu_landscape";
    static constexpr const char* MENU_PORTRAIT = "menu_portrait";
    // Beginning of the names "map_loc1", "map_loc2" and so on. "map_loc1_blur" is the blurred picture of location 1.
    static constexpr const char* TEXTURE_MAP_ = "map_loc";
    static constexpr const char* TEXTURE_CLOUDS = "CloudsSprite";
    static constexpr const char* POPUP_BACK = "PopupBack_new";
    static constexpr const char* BOSS_CELL_BACK = "BossCellBack";
    static constexpr const char* WHEEL_BACK = "WheelBack";
    static constexpr const char* ATLAS_BOSS = "BossDamage";
    static constexpr const char* ATLAS_CRYSTALS_MAIN = "AtlasCrystalsMainNew";
    static constexpr const char* ATLAS_SAND_WORM = ATLAS_CRYSTALS_MAIN;
    static constexpr const char* ATLAS_SUPER_EFFECTS = "AtlasSuperEffects";
    static constexpr const char* ATLAS_ICONS = "AtlasIcons";
    static constexpr const char* ATLAS_BOOSTER_LOCUST_NEW = "AtlasBoosterLocust_new";
    static constexpr const char* ATLAS_BOOSTER_PICK_NEW = "AtlasBoosterPick_new";
    static constexpr const char* ATLAS_BOOSTER_CAT_NEW = "AtlasBoosterCat_new";
    static constexpr const char* ATLAS_BOOSTER_PLUS_ONE_NEW = "AtlasBoosterPlusOne_new";
    static constexpr const char* ATLAS_BOOSTER_HAND = "AtlasBoosterHand";
    static constexpr const char* ATLAS_MAP = "MapAssets";
    static constexpr const char* ATLAS_PARTICLES = "AtlasParticles";
    static constexpr const char* ATLAS_HELPER = "AtlasHelper";
    static constexpr const char* ATLAS_MINESWEEPER = "AtlasMinesweeper";
    static constexpr const char* ATLAS_CAULDRON = "AtlasCauldron";
    static constexpr const char* ATLAS_BUG = "AtlasBug";
    static constexpr const char* ATLAS_CLOUD = "AtlasCloud";

    static constexpr const char* GRAY_FONT = "GrayFont";
    static constexpr const char* BARREL_FONT = "fontBarrel";
    static constexpr const char* MAP_FONT = "fontMap";
    static constexpr const char* MAP_WITE_FONT = "fontMapWite";
    static constexpr const char* EXTRA_VALUE_FONT = "ExtrValFont";

    // The assets contain files for this many locations, even if the map has fewer.
    static constexpr int TEXTURED_LOCATION_COUNT = 15;
    // When the player leaves the map, the pictures of all locations up to this number are unloaded, if they exist.
    static constexpr int MAP_ATLASES_LN = 20;

    static inline std::string postfixDir = "HD"; // folder that contains the pictures for this device: "HD" or "SD"
    // Descriptors (XML texts) of all atlases and fonts, by name. The launcher fills this map when the game starts.
    static inline std::map<std::string, std::string, std::less<>> XMLArray;
    // Textures that do not belong to an atlas, by name. Other classes store their textures in this map.
    static inline std::map<std::string, rt::TexturePtr, std::less<>> textures;
    static inline int mapBlurIndex = 0; // number of the location whose blurred picture is loaded

    // Loads the atlas if necessary. If it is missing or damaged, returns null, and the next asset update downloads all assets
    // again.
    static rt::AtlasPtr getAtlas(std::string_view name);
    static rt::AtlasPtr getAtlasOrThrow(std::string_view name);
    static void unloadAsset(std::string_view name);

    static std::string getPostfixDir(std::string_view name);
    static std::string descriptorFile(std::string_view name);
    static bool checkIfAlwaysHD(std::string_view name);
    static bool checkMapAtlas(std::string_view name);

    // These functions unload the pictures of a screen when the player leaves the screen.
    static void unloadRes_MENU() {} // does nothing, because the loading screen also uses the menu's pictures
    static void unloadRes_MAP();
    static void unloadRes_BLUR();
    static void unloadRes_GAME();
    static void unloadRes_BOOSTERS();

    static void loadBitmapFont();
    static void loadMapBitmapFont();
    static void unloadMapBitmapFont();
    static void loadGameBitmapFont();
    static void unloadGameBitmapFont();

    // Covers the menu with a screenshot of the startup screen, which fades out. Then enables touches and screen rotation.
    static void fadeInFromScreen(const rt::Bitmap& picture);
};

} // namespace hollyfen
