#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Shows the progress of the asset update. The startup screen implements this interface.
class LoadingProgressView {
public:
    virtual ~LoadingProgressView() = default;
    virtual void setStatusText(const std::string& text) = 0; // shows a status text, such as "Downloading updates"
    virtual void setProgressText(int percents) = 0;
    virtual void setProgress(int frame) = 0; // moves the progress bar; `frame` is a percentage from 1 to 100
};

// Updates the game's pictures, and then dispatches ASSETS_LOADER_COMPLETE. If pictures are missing, waits until they can be
// downloaded.
class AssetsLoader {
public:
    static constexpr const char* ASSETS_LOADER_COMPLETE = "assetsLoaderComplete";

    // Where to find the assets. An address without a scheme such as "https:" is the path of a file that is shipped with the game.
    struct AssetHostSettings {
        // Two addresses of the configuration, which contains the address of the assets' host.
        std::string configAddress, backupConfigAddress;
        std::string defaultHostAddress; // address of the assets' host if the configuration does not contain it
        std::string directory; // folder on the host; only used if the game's version is at least `minGameVersionForDirectory`
        std::string minGameVersionForDirectory; // in the format of VersionGame::getVersion()
        std::string buildDirectory;             // folder inside `directory`
        std::string configQuery;                // is added to the query of the configuration's URL
    };
    static AssetHostSettings& assetHostSettings(); // initially the record `assets` from the server settings (data/servers.json)

    static void startUpdate(LoadingProgressView& picture);
    static rt::EventDispatcher& dispatcher();
};

} // namespace hollyfen
