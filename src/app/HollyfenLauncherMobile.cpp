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

constexpr int progressPerMainStep = 8;                                      // percent
constexpr double appStartTrackingDelay = 1000, progressCheckInterval = 100; // milliseconds
// Shortest and longest delay before damaged assets are downloaded again, in milliseconds.
constexpr double firstRepairDelay = 1000, maxRepairDelay = 60'000;

// Called when the game starts. Returns the names of all pictures and fonts that have an XML file. For example, the XML file of an
// atlas describes where each small picture lies in the large picture.
std::deque<std::string> xmlFilesToLoad() {
    // The atlases.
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

    // Each location of the map has a normal and a blurred picture, for example "map_loc1" and "map_loc1_blur".
    for (const char* ending : {"", "_blur"})
        for (int location = 1; location <= Root3dAsset::TEXTURED_LOCATION_COUNT; ++location)
            names.push_back(R::TEXTURE_MAP_ + std::to_string(location) + ending);

    // Other large pictures, and the fonts.
    for (const char* name : {R::TEXTURE_CLOUDS, R::MENU_LANDSCAPE, R::MENU_PORTRAIT, R::POPUP_BACK, R::BOSS_CELL_BACK,
                             R::WHEEL_BACK, R::EXTRA_VALUE_FONT, R::GRAY_FONT, R::MAP_FONT, R::MAP_WITE_FONT, R::BARREL_FONT})
        names.push_back(name);
    return names;
}

// Reads the XML file that describes the parts of an atlas.
std::string readAtlasXml(const std::string& name) {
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

// Called when the startup screen has appeared. Starts to load the game.
void HollyfenLauncherMobile::startGame() {
    // Read the data files that are shipped with the game, such as the levels. Then show the player that the game is loading.
    loadEmbeddedAssets();
    setProgress(/*percents=*/1);

    // Later, the class Main sends these two events. After each step, the progress bar moves on. When the menu is ready,
    // preloaderFinish() ends the start of the game.
    rt::stage().on(Main::PRELOADER_STEP, this, [this] { advanceProgressBar(progressPerMainStep); });
    rt::stage().on(Main::PRELOADER_END, this, &HollyfenLauncherMobile::preloaderFinish);

    // Load everything else.
    startLoading();
    SoundManager::loadPreferences(); // finds out whether the player has switched off the music or the sounds
    if (!rt::device().socialNetwork->supported()) Log::add("[HollyfenLauncherMobile] There is no module for the social networks");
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

// Called when the game starts. Checks and prepares the device. At the end, starts the update of the assets (the game's pictures).
// After this update, preloadAssets() continues the start of the game.
void HollyfenLauncherMobile::startLoading() {
    isLoading_ = true;     // until the menu is visible
    SharedManager::init(); // from now on, the event SAVE_PROGRESS writes the settings to the disk

    // If the game cannot write to one of its folders, show an alert and end the game. Check this before the first save, because a
    // failed save shows a different alert, which says that the player can play.
    if (const std::string folder = AssetUpdate::unwritableFolder(); !folder.empty()) return alertAndExit(folder);

    // Store now, and after each change, whether the game is in the foreground. The next run finds out from this whether the game
    // has crashed.
    watchForegroundState();

    // Ask the device for its advertising id.
    loadAdvertisingId();

    // Find out whether the game runs on this device for the first time. In this case, no id is stored yet. Also store the time of
    // the first start.
    const std::string uid = SharedManager::getSetting(SharedManager::KEY_UINFO, "uid").text();
    Main::isInstall = uid.empty() || uid == "-1";
    SharedManager::getOrSetSettingByDefaultVal(SharedManager::KEY_UINFO, "install_at", std::floor(rt::wallClock() * 1000));

    // One second later, report the start of the game to a statistics service.
    rt::timers().afterMilliseconds(appStartTrackingDelay, this, [] {
        KontagentApiWrapperMobile::instance().trackAppStart(Main::isInstall, {});
        KontagentApiWrapperMobile::instance().trackEvent("main_menu/start_load_game");
    });

    updateAssets();

    // The update can take long. Until the game has loaded, keep the screen on. If the player switches to another program,
    // continue to load in the background.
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

// Called when the game starts. Asks the device for its advertising id. The game calculates its own id of the device from it.
void HollyfenLauncherMobile::loadAdvertisingId() {
    // The id comes from the module for the device's game services. Some devices do not have this module.
    if (!OrvoGPGExtension::isSupported()) {
        MobileNetworkingManager::AD_ID.clear();
        return;
    }
    if (!OrvoGPGExtension::isInited()) OrvoGPGExtension::init();

    // Ask for the id, and store it when it arrives.
    OrvoGPGExtension::addEventListener(OrvoGPGExtensionEvent::ADVERTISING_ID_LOADED, this,
                                       [](rt::Event& event) { MobileNetworkingManager::AD_ID = event.data.text(); });
    OrvoGPGExtension::loadAdvertisingID();
}

void HollyfenLauncherMobile::updateAssets() {
    AssetsLoader::dispatcher().on(AssetsLoader::ASSETS_LOADER_COMPLETE, this, &HollyfenLauncherMobile::preloadAssets);
    AssetsLoader::startUpdate(*preloader_);
}

// Called when the update of the assets (the game's pictures) has finished. Loads the pictures that the game needs first. Then
// creates the object of class Main, which continues the start of the game.
void HollyfenLauncherMobile::preloadAssets() {
    AssetsLoader::dispatcher().off(AssetsLoader::ASSETS_LOADER_COMPLETE, this, &HollyfenLauncherMobile::preloadAssets);
    preloader_->setProgressText(100); // the update has finished

    // Choose the folder with large ("HD") or small ("SD") pictures. Do this after the update, because the update can change
    // Dim::HD if only one size is available.
    Root3dAsset::postfixDir = Dim::HD ? "HD" : "SD";

    // Load the XML files that describe the pictures, and then the first atlases (large pictures that contain many small
    // pictures). Until now, the progress bar has shown the progress of the update. Now the bar starts again, and each file counts
    // as one percent.
    try {
        while (!xmlQueue.empty()) {
            Root3dAsset::XMLArray[xmlQueue.front()] = readAtlasXml(xmlQueue.front());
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

    // Create the object of class Main. It starts its work when it is added to the stage.
    game_ = rt::make<Main>();
    rt::stage().overlay().addAt(game_, 0);
}

// Called if an asset file (a picture of the game or its description) is missing or damaged. Downloads all asset files again.
void HollyfenLauncherMobile::repairAssets(const std::string& brokenFile, const std::exception& failure) {
    // Report the error.
    Log::e("[HollyfenLauncherMobile] preloadAssets ::", failure);
    KontagentApiWrapperMobile::instance().trackError("load_atlas_error", failure.what(), "");

    // Delete the list of installed files. Without this list, the next update downloads all files.
    const bool exists = rt::storage().exists(AssetVersions::FILE_NAME);
    Log::add(exists ? "| Local version.xml is exist" : "| Local version.xml is't exist");
    if (exists) rt::storage().remove(AssetVersions::FILE_NAME);
    GameLoadingMonitor::reportEvent("error_open_atlas");
    preloader_->setProgressText(0);

    // Start the update after a delay: one second at first. If the same file is still broken after the update, the next delay is
    // twice as long, but at most a minute.
    if (brokenFile != lastBrokenFile_) repairAttempts_ = 0;
    lastBrokenFile_ = brokenFile;
    const double delay = std::min(maxRepairDelay, firstRepairDelay * std::pow(2, repairAttempts_));
    ++repairAttempts_;
    rt::timers().afterMilliseconds(delay, this, [this] { updateAssets(); });
}

// Called when the menu is ready. Waits until the progress bar has reached 100 %.
void HollyfenLauncherMobile::preloaderFinish() {
    if (progressPercent_ == 100) return finishStartup();
    maxPercents = 100;
    rt::timers().afterMilliseconds(progressCheckInterval, this, [this] { preloaderFinish(); });
}

// Called when the menu is ready and the progress bar has reached 100 %. Ends the start of the game.
void HollyfenLauncherMobile::finishStartup() {
    // The progress bar is full, so stop listening for these events.
    rt::stage().off(Main::PRELOADER_STEP, this);
    rt::stage().off(Main::PRELOADER_END, this);

    // Prepare two fonts, and the loading screen of the levels. This loading screen uses a text from the startup screen.
    Root3dAsset::loadBitmapFont();
    LevelLoadingPanel::getInstance().setLoadingTextField(preloader_->takeLoadingText());

    // Report that the game has started.
    AttributionTrackerData::track(AttributionTrackerData::launch);
    GameLoadingMonitor::reportEvent("preload_finish");

    // Let the startup screen disappear. This must come last, because it destroys the startup screen.
    loadingFinish();
}

// Called at the end of the start. Lets the startup screen fade out, so that the player sees the menu.
void HollyfenLauncherMobile::loadingFinish() {
    HollyfenLauncher::loadingFinish(); // lets the startup screen fade out
    isLoading_ = false;
    KontagentApiWrapperMobile::instance().trackEvent("main_menu/end_load_game");

    // While the game was loading, the screen stayed on, and the game also ran in the background. End both now.
    rt::app().keepScreenOn(false);
    rt::app().setRunsInBackground(false);

    // Tell the class Main that the startup screen has gone. Main then starts the remaining services, see Main::startMenu().
    Dispatchers::network().dispatch(NetworkEvent::PRELOADER_END);

    // The player may have left the game while it was loading. Main::onDeactivate() does not pause the game during this time. So
    // send the event DEACTIVATE again, to pause the game now.
    if (!rt::app().isInForeground()) rt::app().dispatch(rt::App::DEACTIVATE);
}

} // namespace hollyfen
