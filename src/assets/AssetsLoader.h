#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// What the launcher shows of the update.
class LoadingPicture {
public:
    virtual ~LoadingPicture() = default;
    virtual void setInfo(const std::string& text) = 0; // `persent_info`
    virtual void setPercents(int percents) = 0;        // `persent`
    virtual void setProgress(int frame) = 0;           // `progressLoader`, 1 to 100
    virtual int progress() const = 0;
};

// Brings the downloaded assets up to date at every start: asks a host which archives there are and fetches those that have
// changed. Without a network the game goes on with complete assets of its own version, and waits for one otherwise. There is no
// failure, only the end.
class AssetsLoader {
public:
    static constexpr const char* ASSETS_LOADER_COMPLETE = "assetsLoaderComplete";

    // An address without a scheme is a path beside the program.
    struct Settings {
        std::string config, configBackup; // the remote configuration, which names the host of the assets
        std::string base;                 // that host, when the configuration names none
        std::string directory;            // of the version, from the version `directorySince` on
        std::string directorySince;
        std::string build;
        std::string configQuery;
    };
    static Settings& settings(); // `assets` of data/servers.json

    static void init(LoadingPicture& picture);
    static rt::Dispatcher& dispatcher();
};

} // namespace hollyfen
