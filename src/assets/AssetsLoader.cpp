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

AssetsLoader::HostSettings readHostSettings() {
    const rt::Value assets = ServerConfig::settings()["assets"];
    if (!assets.isRecord()) Log::e("[AssetsLoader] The record \"assets\" is missing in data/servers.json");
    return {.configAddress = assets["config"].text(),
            .backupConfigAddress = assets["config_backup"].text(),
            .defaultHostAddress = assets["base"].text(),
            .directory = assets["directory"].text(VersionGame::appVersionString()), // default: the version of the game
            .directoryMinVersion = assets["directory_since"].text(),
            .buildDirectory = assets["build"].text(),
            .configQuery = assets["config_query"].text()};
}

std::shared_ptr<AssetUpdate> runningUpdate; // null if no update is running

} // namespace

AssetsLoader::HostSettings& AssetsLoader::hostSettings() {
    static HostSettings settings = readHostSettings();
    return settings;
}

rt::Dispatcher& AssetsLoader::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

void AssetsLoader::startUpdate(LoadingProgressView& picture) {
    runningUpdate = std::make_shared<AssetUpdate>(picture, [] {
        rt::releaseLater(std::move(runningUpdate)); // do not destroy the update now, because it has called this function
        dispatcher().dispatch(ASSETS_LOADER_COMPLETE);
        Shell::get().onLoadingStep("assets_complete");
    });
    // End an unfinished update when the game exits. Otherwise, the update would be destroyed too late, after other static
    // objects.
    rt::app().on(rt::App::EXITING, runningUpdate.get(), [] { rt::releaseLater(std::move(runningUpdate)); });
    runningUpdate->start();
}

} // namespace hollyfen
