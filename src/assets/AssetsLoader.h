#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// The launcher's display of the update's progress.
class LoadingPicture {
public:
    virtual ~LoadingPicture() = default;
    virtual void setInfo(const std::string& text) = 0; // shown in `persent_info`
    virtual void setPercents(int percents) = 0;        // shown in `persent`
    virtual void setProgress(int frame) = 0;           // frame of `progressLoader`, 1 to 100
    virtual int progress() const = 0;
};

// Updates the downloaded assets at every start: asks a host for its list of archives and downloads the changed archives. Without
// a network, the game starts if complete assets of its own version are installed; otherwise it waits for a network. The update
// never reports an error, only its end.
class AssetsLoader {
public:
    static constexpr const char* ASSETS_LOADER_COMPLETE = "assetsLoaderComplete";

    // An address without a scheme is a file that came with the program.
    struct Settings {
        std::string config, configBackup; // the remote configuration, which names the host of the assets
        std::string base;                 // the host if the configuration names none
        std::string directory;            // folder of this version on the host, used from version `directorySince` on
        std::string directorySince;
        std::string build;
        std::string configQuery;
    };
    static Settings& settings(); // read from `assets` in data/servers.json

    static void init(LoadingPicture& picture);
    static rt::Dispatcher& dispatcher();
};

} // namespace hollyfen
