#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <map>
#include <string>
#include <string_view>

namespace hollyfen {

// The texture atlases and bitmap fonts that the asset update has downloaded. An atlas is loaded on first use. It is unloaded by
// name or together with the screen that needed it.
class Root3dAsset {
public:
    static constexpr const char* MENU_LANDSCAPE = "menu_landscape";
    static constexpr const char* MENU_PORTRAIT = "menu_portrait";
    static constexpr const char* TEXTURE_MAP_ = "map_loc"; // followed by the location's number, from 1, and "_blur" if blurred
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

    static constexpr int MAP_LOCATIONS = 15;  // number of locations with pictures
    static constexpr int MAP_ATLASES_LN = 20; // highest location whose atlases are unloaded

    static inline std::string postfixDir = "HD";                            // folder of this device's pictures: "HD" or "SD"
    static inline std::map<std::string, std::string, std::less<>> XMLArray; // descriptors of atlases and fonts, read at the start
    static inline std::map<std::string, rt::TexturePtr, std::less<>> textures; // single textures that other classes store here
    static inline int mapBlurIndex = 0;                                        // the location whose blurred atlas is loaded

    // Returns null and logs an error if a file of the atlas is missing or damaged. The next asset update downloads it again.
    static rt::AtlasPtr getAtlas(std::string_view name);
    // Like getAtlas, but throws an exception, so that the launcher can repair the files.
    static rt::AtlasPtr openAtlas(std::string_view name);
    static void unloadAsset(std::string_view name);

    static std::string getPostfixDir(std::string_view name);
    static std::string descriptorFile(std::string_view name);
    static bool checkIfAlwaysHD(std::string_view name);
    static bool checkMapAtlas(std::string_view name);

    // Unload the pictures of a screen that was left.
    static void unloadRes_MENU() {} // nothing to do: the loading screen uses the same pictures
    static void unloadRes_MAP();
    static void unloadRes_BLUR();
    static void unloadRes_GAME();
    static void unloadRes_BOOSTERS();

    static void loadBitmapFont();
    static void loadMapBitmapFont();
    static void unloadMapBitmapFont();
    static void loadGameBitmapFont();
    static void unloadGameBitmapFont();

    // Shows the launcher's last frame on top of the game and fades it out. After that, the screen may rotate and the menu accepts
    // touches.
    static void fadeInFromScreen(const rt::Bitmap& picture);
};

} // namespace hollyfen
