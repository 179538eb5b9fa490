#include "app/HollyfenLauncherMobile.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/GameLoadingMonitor.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/notifications/APN.h"
#include "app/Main.h"
#include "app/PreloaderMobInt.h"
#include "assets/AssetUpdate.h"
#include "assets/AssetVersions.h"
#include "assets/AssetsLoader.h"
#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "assets/ServerConfig.h"
#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "base/SharedManager.h"
#include "base/StorageAlerts.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/data/Json.h"
#include "runtime/data/Xml.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"
#include "server/MobileNetworkingManager.h"
#include "server/services/OrvoGPGExtension.h"
#include "server/services/OrvoGPGExtensionEvent.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <stdexcept>

namespace hollyfen {
namespace {

constexpr int progressPerMainStep = 8;                                 // percent
constexpr double appStartTrackingDelay = 1000, finishRetryDelay = 100; // milliseconds
// Shortest and longest delay before damaged assets are downloaded again, in milliseconds.
constexpr double firstRepairDelay = 1000, maxRepairDelay = 60'000;

// Returns the names of the atlases, textures and fonts whose XML descriptions are loaded when the game starts.
std::deque<std::string> xmlFilesToLoad() {
    using R = Root3dAsset;
    std::deque<std::string> names{R::ATLAS_HELPER,
                                  R::ATLAS_BOSS,
                                  R::ATLAS_CRYSTALS_MAIN,
                                  R::ATLAS_SUPER_EFFECTS,
                                  R::ATLAS_ICONS,
                                  R::ATLAS_CAULDRON,
                                  R::ATLAS_CLOUD,
                                  R::ATLAS_BOOSTER_LOCUST_NEW,
                                  R::ATLAS_BOOSTER_PICK_NEW,
                                  R::ATLAS_BOOSTER_CAT_NEW,
                                  R::ATLAS_BOOSTER_PLUS_ONE_NEW,
                                  R::ATLAS_BOOSTER_HAND,
                                  R::ATLAS_MAP,
                                  R::ATLAS_PARTICLES,
                                  R::ATLAS_MINESWEEPER,
                                  R::ATLAS_BUG};
    for (const char* ending : {"", "_blur"})
        for (int location = 1; location <= Root3dAsset::LOCATIONS_WITH_TEXTURES; ++location)
            names.push_back(R::TEXTURE_MAP_ + std::to_string(location) + ending);
    for (const char* name : {R::TEXTURE_CLOUDS, R::MENU_LANDSCAPE, R::MENU_PORTRAIT, R::POPUP_BACK, R::BOSS_CELL_BACK,
                             R::WHEEL_BACK, R::EXTRA_VALUE_FONT, R::GRAY_FONT, R::MAP_FONT, R::MAP_WITE_FONT, R::BARREL_FONT})
        names.push_back(name);
    return names;
}

// Reads the XML file that describes the parts of an atlas.
std::string readDescriptor(const std::string& name) {
    const std::string file = Root3dAsset::descriptorFile(name);
    auto text = rt::storage().read(file);
    if (!text) throw std::runtime_error(file + " is missing");
    if (!rt::xml::parse(*text)) throw std::runtime_error(file + " is damaged");
    return *std::move(text);
}

std::string readEmbeddedFile(const std::string& file) {
    auto text = rt::programFiles().read("data/" + file);
    if (!text) throw std::runtime_error("The game is incomplete. Missing file: data/" + file);
    return *std::move(text);
}

void alertAndExit(const std::string& folder) {
    // Write this message to stderr, because the game may not be able to write to its log file either.
    std::cerr << "The game cannot start, because it cannot write to its folder " << folder << '\n';
    StorageAlerts::showCannotStart(folder, [] { rt::app().exit(1); });
}

} // namespace

void HollyfenLauncherMobile::onCreated() {
    xmlQueue = xmlFilesToLoad();
    atlasQueue = {Root3dAsset::MENU_LANDSCAPE, Root3dAsset::MENU_PORTRAIT, Root3dAsset::ATLAS_ICONS,   Root3dAsset::ATLAS_MAP,
                  Root3dAsset::TEXTURE_CLOUDS, Root3dAsset::POPUP_BACK,    Root3dAsset::BOSS_CELL_BACK};
    HollyfenLauncher::onCreated();
    APN::subscribe();
}

void HollyfenLauncherMobile::startGame() {
    loadEmbeddedAssets();
    setProgress(/*percents=*/1); // shows the player that the game is loading
    rt::stage().on(Main::PRELOADER_STEP, this, [this] { advanceProgressBar(progressPerMainStep); });
    rt::stage().on(Main::PRELOADER_END, this, &HollyfenLauncherMobile::preloaderFinish);
    startLoading();
    SoundManager::loadPreferences();
    if (!rt::device().social->supported()) Log::add("[HollyfenLauncherMobile] There is no module for the social networks");
}

// Called when the game starts. Reads the data files that are shipped with the game. The class Res stores their contents as texts,
// which other classes parse later.
void HollyfenLauncherMobile::loadEmbeddedAssets() {
    // Read the levels, and the locations of the map. Each location contains several levels.
    Res::levels = readEmbeddedFile("levels.json");
    Res::locations = readEmbeddedFile("locations.json");

    // Find the last location and the last level of the map. The member "to" of a location is the number of its last level.
    const rt::Value locations = rt::json::parse(Res::locations).value_or(rt::Value());
    for (const auto& [id, location] : locations.members()) {
        maxMobileLocations = std::max(maxMobileLocations, location["id"].integer());
        maxMobileLevels = std::max(maxMobileLevels, location["to"].integer());
    }
    Main::MAX_LOC_AVAILABLE = maxMobileLocations;
    Main::MAX_LVL_AVAILABLE = maxMobileLevels;

    // Read the boosters, and the packs of gold that the shop sells.
    Res::boosters = readEmbeddedFile("boosters.json");
    Res::seed_packs = readEmbeddedFile("coin_packs.json"); // "seeds" and "coins" are older names for gold

    // Read the texts of the game in all languages.
    for (const char* language : LangManager::ALL)
        Res::langData[language] = readEmbeddedFile("lang/" + std::string(language) + ".xml");

    // Store the settings of the game's servers, such as their addresses.
    Res::mob_urls = rt::json::write(ServerConfig::settings());
}

void HollyfenLauncherMobile::startLoading() {
    isLoading_ = true;
    SharedManager::init();
    // If unwritableFolder() returns a folder, the game cannot start. Check this before the first save, because a failed save
    // shows another alert, which says that the player can play.
    if (const std::string folder = AssetUpdate::unwritableFolder(); !folder.empty()) return alertAndExit(folder);
    watchForegroundState();
    loadAdvertisingId();
    const std::string uid = SharedManager::getSetting(SharedManager::KEY_UINFO, "uid").text();
    Main::isInstall = uid.empty() || uid == "-1";
    SharedManager::getOrSetSettingByDefaultVal(SharedManager::KEY_UINFO, "install_at", std::floor(rt::wallClock() * 1000));
    rt::timers().afterMilliseconds(appStartTrackingDelay, this, [] {
        KontagentApiWrapperMobile::instance().trackAppStart(Main::isInstall, {});
        KontagentApiWrapperMobile::instance().trackEvent("main_menu/start_load_game");
    });
    updateAssets();
    rt::app().keepScreenOn(true);
    rt::app().setRunsInBackground(true);
}

// Stores whether the game is in the foreground, so that the next run can detect a crash. After the asset update, the class Main
// does this.
void HollyfenLauncherMobile::watchForegroundState() {
    Main::storeForegroundState(rt::app().isInForeground());
    rt::app().on(rt::App::ACTIVATE, this, [] { Main::storeForegroundState(true); });
    rt::app().on(rt::App::DEACTIVATE, this, [] {
        Main::storeForegroundState(false);
        Log::writeBufferToFile();
    });
}

void HollyfenLauncherMobile::loadAdvertisingId() {
    if (!OrvoGPGExtension::isSupported()) {
        MobileNetworkingManager::AD_ID.clear();
        return;
    }
    if (!OrvoGPGExtension::isInited()) OrvoGPGExtension::init();
    OrvoGPGExtension::addEventListener(OrvoGPGExtensionEvent::ADVERTISING_ID_LOADED, this,
                                       [](rt::Event& event) { MobileNetworkingManager::AD_ID = event.data.text(); });
    OrvoGPGExtension::loadAdvertisingID();
}

void HollyfenLauncherMobile::updateAssets() {
    AssetsLoader::dispatcher().on(AssetsLoader::ASSETS_LOADER_COMPLETE, this, &HollyfenLauncherMobile::preloadAssets);
    AssetsLoader::startUpdate(*preloader_);
}

void HollyfenLauncherMobile::preloadAssets() {
    AssetsLoader::dispatcher().off(AssetsLoader::ASSETS_LOADER_COMPLETE, this, &HollyfenLauncherMobile::preloadAssets);
    preloader_->setProgressText(100); // the update of the assets is complete
    // The download of the assets may have changed Dim::HD, because the pictures may be available in only one size.
    Root3dAsset::postfixDir = Dim::HD ? "HD" : "SD";
    try {
        while (!xmlQueue.empty()) {
            Root3dAsset::XMLArray[xmlQueue.front()] = readDescriptor(xmlQueue.front());
            xmlQueue.pop_front();
            advanceProgressBar(1);
        }
        while (!atlasQueue.empty()) {
            Root3dAsset::getAtlasOrThrow(atlasQueue.front());
            atlasQueue.pop_front();
            advanceProgressBar(1);
        }
    } catch (const std::exception& failure) {
        // A file stays in its queue until it is loaded, so the broken file is still at the front.
        const std::string brokenFile = xmlQueue.empty() ? atlasQueue.front() : xmlQueue.front();
        return repairAssets(brokenFile, failure); // downloads all files again, and then calls preloadAssets() again
    }
    GameLoadingMonitor::reportEvent("open_atlass_complete");
    // These two events tell whether the game is in the foreground. From now on, the class Main handles them.
    rt::app().off(rt::App::ACTIVATE, this);
    rt::app().off(rt::App::DEACTIVATE, this);
    game_ = rt::make<Main>();
    rt::stage().overlay().addAt(game_, 0);
}

// Called if an asset file is missing or damaged. Deletes the list of installed files, so that the next asset update downloads all
// files again.
void HollyfenLauncherMobile::repairAssets(const std::string& brokenFile, const std::exception& failure) {
    Log::e("[HollyfenLauncherMobile] preloadAssets ::", failure);
    KontagentApiWrapperMobile::instance().trackError("load_atlas_error", failure.what(), "");
    const bool exists = rt::storage().exists(AssetVersions::FILE_NAME);
    Log::add(exists ? "| Local version.xml is exist" : "| Local version.xml is't exist");
    if (exists) rt::storage().remove(AssetVersions::FILE_NAME);
    GameLoadingMonitor::reportEvent("error_open_atlas");
    preloader_->setProgressText(0);

    // Double the delay after each failed attempt to repair the same file.
    if (brokenFile != lastBrokenFile_) repairAttempts_ = 0;
    lastBrokenFile_ = brokenFile;
    const double delay = std::min(maxRepairDelay, firstRepairDelay * std::pow(2, repairAttempts_));
    ++repairAttempts_;
    rt::timers().afterMilliseconds(delay, this, [this] { updateAssets(); });
}

// Called when the menu is ready. Waits until the progress bar has reached 100 %.
void HollyfenLauncherMobile::preloaderFinish() {
    if (percents_ == 100) return finishStartup();
    maxPercents = 100;
    rt::timers().afterMilliseconds(finishRetryDelay, this, [this] { preloaderFinish(); });
}

void HollyfenLauncherMobile::finishStartup() {
    rt::stage().off(Main::PRELOADER_STEP, this);
    rt::stage().off(Main::PRELOADER_END, this);
    Root3dAsset::loadBitmapFont();
    LevelLoadingPanel::getInstance().setLoadingTextField(preloader_->takeLoadingText());
    AttributionTrackerData::track(AttributionTrackerData::launch);
    GameLoadingMonitor::reportEvent("preload_finish");
    loadingFinish();
}

void HollyfenLauncherMobile::loadingFinish() {
    HollyfenLauncher::loadingFinish();
    isLoading_ = false;
    KontagentApiWrapperMobile::instance().trackEvent("main_menu/end_load_game");
    rt::app().keepScreenOn(false);
    rt::app().setRunsInBackground(false);
    Dispatchers::network().dispatch(NetworkEvent::PRELOADER_END);
    // Main::onDeactivate() does not pause the game while it is loading. So if the game is in the background now, dispatch the
    // event DEACTIVATE again.
    if (!rt::app().isInForeground()) rt::app().dispatch(rt::App::DEACTIVATE);
}

} // namespace hollyfen
