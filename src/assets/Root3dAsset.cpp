#include "assets/Root3dAsset.h"

#include "assets/AssetVersions.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GameApi.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"
#include "runtime/store/Files.h"
#include "toolkit/windows/Dialog.h"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace hollyfen {
namespace {

constexpr const char* ALWAYS_HD_ATLASES[] = {Root3dAsset::ATLAS_MAP, Root3dAsset::ATLAS_BOSS, Root3dAsset::ATLAS_ICONS,
                                             Root3dAsset::ATLAS_HELPER};
// Size of the pictures in the folder "SD", compared with "HD".
constexpr double lowResolutionScale = 0.5, lowResolutionMapScale = 0.68;
constexpr double fadeSeconds = 0.5;

std::map<std::string, rt::AtlasPtr, std::less<>> loadedAtlases;
// Names of missing or damaged atlases. They are stored so that each of these atlases is logged only once.
std::set<std::string, std::less<>> missingAtlases;
bool areMapFontsLoaded = false;

double textureScale(std::string_view name) {
    if (Dim::HD || Root3dAsset::checkIfAlwaysHD(name)) return 1;
    return Root3dAsset::checkMapAtlas(name) ? lowResolutionMapScale : lowResolutionScale;
}

std::string assetFile(std::string_view name, const char* extension) {
    return "android/" + Root3dAsset::getPostfixDir(name) + "/" + std::string(name) + extension;
}

struct AssetError : std::runtime_error { // thrown if an asset file is missing or damaged
    using runtime_error::runtime_error;
};

// Reads a picture from a file and loads it into the memory of the graphics card. `scale`: the size of the picture compared with
// the HD picture, for example 0.5
rt::TexturePtr readTextureOrThrow(const std::string& file, double scale) {
    const auto data = rt::storage().read(file);
    if (!data) throw AssetError(file + " cannot be read");
    const rt::TexturePtr texture = rt::Texture::fromAstc(*data, scale);
    if (!texture) throw AssetError(file + " is not a valid texture");

    // The graphics card can lose its pictures. Then this lambda function reads the file again.
    texture->onRestore([file](const rt::Texture& lost) {
        if (const auto again = rt::storage().read(file)) lost.uploadAstc(*again);
    });
    return texture;
}

// Returns the descriptor of an atlas: an XML text that contains the place of each picture in the texture. The launcher has loaded
// the descriptors of all atlases.
std::string atlasDescriptor(std::string_view name) {
    const auto found = Root3dAsset::XMLArray.find(name);
    return found == Root3dAsset::XMLArray.end() ? "" : found->second;
}

void registerFont(const char* name, const char* atlas) {
    const rt::AtlasPtr pictures = Root3dAsset::getAtlas(atlas);
    const rt::TexturePtr letters = pictures ? pictures->find(name) : nullptr; // one picture with all letters of the font
    const auto descriptor = Root3dAsset::XMLArray.find(name);
    if (!letters || descriptor == Root3dAsset::XMLArray.end()) return Log::w("[Root3dAsset] No letters found for the font", name);
    if (auto font = rt::makeBitmapFont(letters, descriptor->second)) rt::registerBitmapFont(name, std::move(font));
}

void unloadLocationPictures(std::string_view ending) {
    for (int location = 0; location <= Root3dAsset::MAP_ATLASES_LN; ++location)
        Root3dAsset::unloadAsset(Root3dAsset::TEXTURE_MAP_ + std::to_string(location) + std::string(ending));
}

} // namespace

bool Root3dAsset::checkIfAlwaysHD(std::string_view name) {
    return std::ranges::find(ALWAYS_HD_ATLASES, name) != std::end(ALWAYS_HD_ATLASES);
}

bool Root3dAsset::checkMapAtlas(std::string_view name) {
    if (name == TEXTURE_CLOUDS) return true;
    for (int location = 1; location <= TEXTURED_LOCATION_COUNT; ++location)
        if (name == TEXTURE_MAP_ + std::to_string(location)) return true;
    return false;
}

std::string Root3dAsset::getPostfixDir(std::string_view name) { return checkIfAlwaysHD(name) ? "HD" : postfixDir; }
std::string Root3dAsset::descriptorFile(std::string_view name) { return assetFile(name, ".xml"); }

// Returns an atlas, which is one large texture that contains many pictures. Loads the atlas if it is not in memory yet. Throws an
// exception if the texture is missing or damaged.
rt::AtlasPtr Root3dAsset::getAtlasOrThrow(std::string_view name) {
    // Return the atlas if it is already in memory.
    if (const auto found = loadedAtlases.find(name); found != loadedAtlases.end()) return found->second;

    // Load the texture, and create the atlas. The descriptor contains the place of each picture in the texture.
    const std::string key(name);
    const rt::TexturePtr texture = readTextureOrThrow(assetFile(name, ".astc"), textureScale(name));
    const auto atlas = std::make_shared<rt::Atlas>(key, texture, atlasDescriptor(name));

    // Keep the atlas for the next call.
    missingAtlases.erase(key); // the atlas may have been missing before
    loadedAtlases[key] = atlas;
    return atlas;
}

// Returns an atlas, which is one large texture that contains many pictures. Loads the atlas if it is not in memory yet. Returns
// null if it is missing or damaged.
rt::AtlasPtr Root3dAsset::getAtlas(std::string_view name) {
    try {
        return getAtlasOrThrow(name);
    } catch (const AssetError& error) {
        const bool isNewError = missingAtlases.insert(std::string(name)).second; // log each missing atlas only once
        if (isNewError) {
            Log::e("[Root3dAsset] getAtlas ::", error);
            // Delete the list of the installed files. Without this list, the next asset update downloads all pictures again.
            rt::storage().remove(AssetVersions::FILE_NAME);
        }
    } catch (const std::exception& error) {
        Log::e("[Root3dAsset] getAtlas ::", name, error);
    }
    return nullptr;
}

void Root3dAsset::unloadAsset(std::string_view name) {
    const std::string key(name);
    textures.erase(key);
    loadedAtlases.erase(key);
}

void Root3dAsset::unloadRes_MAP() {
    unloadLocationPictures("");
    unloadMapBitmapFont();
}

void Root3dAsset::unloadRes_BLUR() { unloadLocationPictures("_blur"); }

// Called when the player leaves a level. Frees the memory of the pictures and fonts that the level has used.
void Root3dAsset::unloadRes_GAME() {
    unloadGameBitmapFont();

    // Remove the dark shade behind the windows, which may still be visible. Despite its name, this function closes no windows.
    Dialog::cleanAll();

    // An atlas is one large texture that contains many pictures.
    for (const char* name :
         {ATLAS_CRYSTALS_MAIN, ATLAS_SUPER_EFFECTS, ATLAS_CAULDRON, ATLAS_BUG, ATLAS_CLOUD, ATLAS_BOOSTER_HAND})
        unloadAsset(name);
    unloadRes_BOOSTERS();
}

void Root3dAsset::unloadRes_BOOSTERS() {
    for (const char* name : {ATLAS_BOOSTER_LOCUST_NEW, ATLAS_BOOSTER_PICK_NEW, ATLAS_BOOSTER_CAT_NEW, ATLAS_BOOSTER_PLUS_ONE_NEW})
        unloadAsset(name);
}

void Root3dAsset::loadBitmapFont() {
    registerFont(GRAY_FONT, ATLAS_PARTICLES);
    registerFont(BARREL_FONT, ATLAS_PARTICLES);
}

void Root3dAsset::loadMapBitmapFont() {
    if (areMapFontsLoaded) return;
    areMapFontsLoaded = true;
    registerFont(MAP_FONT, ATLAS_MAP);
    registerFont(MAP_WITE_FONT, ATLAS_MAP);
}

void Root3dAsset::unloadMapBitmapFont() {
    if (!areMapFontsLoaded) return;
    areMapFontsLoaded = false;
    rt::unregisterBitmapFont(MAP_FONT);
    rt::unregisterBitmapFont(MAP_WITE_FONT);
}

void Root3dAsset::loadGameBitmapFont() { registerFont(EXTRA_VALUE_FONT, ATLAS_CRYSTALS_MAIN); }
void Root3dAsset::unloadGameBitmapFont() { rt::unregisterBitmapFont(EXTRA_VALUE_FONT); }

// Called when the game has loaded. Shows a screenshot of the startup screen in front of the main menu, and lets it fade out.
// `picture`: the screenshot
void Root3dAsset::fadeInFromScreen(const rt::Bitmap& picture) {
    const auto image = rt::stage().overlay().add(rt::make<rt::Picture>(rt::Texture::fromBitmap(picture)));

    // Hide the picture if the window is resized, because the picture no longer fits the window.
    rt::stage().on(rt::Stage::RESIZE, image.get(), [image = image.get()] { image->setVisible(false); });

    // Fade out the picture. Then the player can use the menu.
    rt::clock().tween(image.get(), fadeSeconds).fadeTo(0).onComplete(rt::permanentCallbackOwner(), [image = image.get()] {
        image->removeAndDispose();
        DimensionManager::turnOnAutoOrient();     // from now on, the screen rotates when the player turns the device
        GameApi::get().onStartupScreenFadedOut(); // enables touches in the menu
    });
}

} // namespace hollyfen
