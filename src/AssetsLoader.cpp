#include "AssetsLoader.h"

#include "AssetUpdate.h"
#include "app/App.h"
#include "data/Json.h"
#include "net/mobile/GameLoadingMonitor.h"
#include "store/Files.h"
#include "utils/Log.h"

#include <memory>

namespace hollyfen {
namespace {

AssetsLoader::Settings readSettings() {
    const rt::Value file = rt::json::parse(rt::bundle().read("data/assets.json").value_or("")).value_or(rt::Value());
    if (!file.isRecord()) Log::e("[AssetsLoader] The settings are missing or damaged: data/assets.json");
    return {.config = file["config"].text(),
            .configBackup = file["config_backup"].text(),
            .base = file["base"].text(),
            .directory = file["directory"].text(),
            .directorySince = file["directory_since"].text(),
            .build = file["build"].text(),
            .configQuery = file["config_query"].text()};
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
        GameLoadingMonitor::event("assets_complete");
    });
    rt::app().on(rt::App::EXITING, update.get(), [] { rt::releaseLater(std::move(update)); }); // what it uses ends before static objects do
    update->start();
}

} // namespace hollyfen
