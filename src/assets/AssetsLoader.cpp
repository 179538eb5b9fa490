#include "assets/AssetsLoader.h"

#include "assets/AssetUpdate.h"
#include "assets/ServerConfig.h"
#include "base/Shell.h"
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

std::shared_ptr<AssetUpdate> runningUpdate; // null if no update is running

} // namespace

AssetsLoader::AssetHostSettings& AssetsLoader::assetHostSettings() {
    static AssetHostSettings settings = readAssetHostSettings();
    return settings;
}

rt::Dispatcher& AssetsLoader::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

// Called when the game starts, and when a picture for a level is missing. Starts to download new pictures. `picture` shows the
// progress to the player.
void AssetsLoader::startUpdate(LoadingProgressView& picture) {
    // Create the update. It calls this lambda function when it has ended, and the game then continues.
    runningUpdate = std::make_shared<AssetUpdate>(picture, [] {
        rt::releaseLater(std::move(runningUpdate)); // destroys the update soon, but not now, because its code is still running
        dispatcher().dispatch(ASSETS_LOADER_COMPLETE);
        Shell::get().onLoadingStep("assets_complete"); // for the statistics
    });

    // If the game ends during the update, destroy the update at the end of this game step. Otherwise, it would be destroyed after
    // other global objects that it needs.
    rt::app().on(rt::App::EXITING, runningUpdate.get(), [] { rt::releaseLater(std::move(runningUpdate)); });

    runningUpdate->start();
}

} // namespace hollyfen
