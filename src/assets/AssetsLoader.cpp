#include "assets/AssetsLoader.h"

#include "assets/AssetUpdate.h"
#include "assets/ServerConfig.h"
#include "base/GameApi.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"

#include <memory>

namespace hollyfen {
namespace {

// Reads from the game's settings where to download the assets, which are the game's pictures. The game first downloads the
// configuration, a small file. It contains the address of the host, the server with the pictures.
AssetsLoader::AssetHostSettings readAssetHostSettings() {
    const rt::Value assets = ServerConfig::settings()["assets"];
    if (!assets.isRecord()) Log::e("[AssetsLoader] The record \"assets\" is missing in data/servers.json");
    return {
        .configAddress = assets["config"].text(),
        .backupConfigAddress = assets["config_backup"].text(),
        .defaultHostAddress = assets["base"].text(), // used if the configuration contains no address

        // On the host, the pictures are in the folder "directory/buildDirectory".
        .directory = assets["directory"].text(VersionGame::appVersionString()), // default: the version of the game
        .minGameVersionForDirectory = assets["directory_since"].text(), // older versions of the game leave out `directory`
        .buildDirectory = assets["build"].text(),

        .configQuery = assets["config_query"].text(), // is added to the URL of the configuration
    };
}

// Null if no update is running. The update uses other global objects, so it must be destroyed before them when the game exits.
std::shared_ptr<AssetUpdate> assetUpdate;

// Destroys the update at the end of this game step, because its own code may still be running now.
void destroyUpdateSoon() { rt::releaseLater(std::move(assetUpdate)); }

} // namespace

AssetsLoader::AssetHostSettings& AssetsLoader::assetHostSettings() {
    static AssetHostSettings settings = readAssetHostSettings();
    return settings;
}

rt::EventDispatcher& AssetsLoader::dispatcher() {
    static rt::EventDispatcher dispatcher;
    return dispatcher;
}

// Called when the game starts, and when a picture for a level is missing. Starts to download new pictures. `picture` shows the
// progress to the player.
void AssetsLoader::startUpdate(LoadingProgressView& picture) {
    // Called when the update has ended. The game then continues.
    const auto onFinished = [] {
        destroyUpdateSoon();
        dispatcher().dispatch(ASSETS_LOADER_COMPLETE);
        GameApi::get().onLoadingStep("assets_complete"); // for the statistics
    };

    assetUpdate = std::make_shared<AssetUpdate>(picture, onFinished);
    rt::app().on(rt::App::EXITING, assetUpdate.get(), destroyUpdateSoon); // the player may quit the game during the update
    assetUpdate->start();
}

} // namespace hollyfen
