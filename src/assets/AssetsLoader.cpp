#include "assets/AssetsLoader.h"

#include "assets/AssetUpdate.h"
#include "assets/Deployment.h"
#include "base/Shell.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"

#include <memory>

namespace hollyfen {
namespace {

AssetsLoader::Settings readSettings() {
    const rt::Value assets = Deployment::settings()["assets"];
    if (!assets.isRecord()) Log::e("[AssetsLoader] data/servers.json does not say where the assets are");
    return {.config = assets["config"].text(),
            .configBackup = assets["config_backup"].text(),
            .base = assets["base"].text(),
            .directory = assets["directory"].text(VersionGame::appVersionString()), // where the build puts them
            .directorySince = assets["directory_since"].text(),
            .build = assets["build"].text(),
            .configQuery = assets["config_query"].text()};
}

std::shared_ptr<AssetUpdate> update; // one at a time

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
        rt::releaseLater(std::move(update)); // its functions are still running
        dispatcher().dispatch(ASSETS_LOADER_COMPLETE);
        Shell::get().onLoadingStep("assets_complete");
    });
    rt::app().on(rt::App::EXITING, update.get(),
                 [] { rt::releaseLater(std::move(update)); }); // what it uses ends before static objects do
    update->start();
}

} // namespace hollyfen
