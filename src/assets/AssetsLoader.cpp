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

AssetsLoader::Settings readSettings() {
    const rt::Value assets = ServerConfig::settings()["assets"];
    if (!assets.isRecord()) Log::e("[AssetsLoader] The record \"assets\" is missing in data/servers.json");
    return {.config = assets["config"].text(),
            .configBackup = assets["config_backup"].text(),
            .base = assets["base"].text(),
            .directory = assets["directory"].text(VersionGame::appVersionString()), // default: the version of the game
            .directorySince = assets["directory_since"].text(),
            .build = assets["build"].text(),
            .configQuery = assets["config_query"].text()};
}

std::shared_ptr<AssetUpdate> update; // null if no update is running

} // namespace

AssetsLoader::Settings& AssetsLoader::settings() {
    static Settings settings = readSettings();
    return settings;
}

rt::Dispatcher& AssetsLoader::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

void AssetsLoader::init(LoadingPicture& picture) {
    update = std::make_shared<AssetUpdate>(picture, [] {
        rt::releaseLater(std::move(update)); // do not destroy the update now, because it has called this function
        dispatcher().dispatch(ASSETS_LOADER_COMPLETE);
        Shell::get().onLoadingStep("assets_complete");
    });
    // End an unfinished update when the game exits. Otherwise, the update would be destroyed too late, after other static
    // objects.
    rt::app().on(rt::App::EXITING, update.get(), [] { rt::releaseLater(std::move(update)); });
    update->start();
}

} // namespace hollyfen
