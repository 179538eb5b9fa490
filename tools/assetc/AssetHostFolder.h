#pragma once

#include "Workshop.h"

#include <map>

namespace assetc {

// The folder from which the game downloads its assets. It contains:
// - config_prod.json: the addresses of the game's servers
// - data/VERSION/DEVICE/: a zip archive for each atlas and each bitmap font
// - data/VERSION/DEVICE/version.xml: the list of these archives
class AssetHostFolder {
public:
    AssetHostFolder(fs::path folder, BuildHistory marks) : folder_(std::move(folder)), buildHistory_(std::move(marks)) {}

    // Writes the archives for one kind of device, such as "AND_HD". `archives[name][path]` is the file that is stored as `path`
    // in the archive `name`.
    void publishArchives(const std::string& device, const std::map<std::string, std::map<std::string, fs::path>>& archives) const;
    void writeConfiguration(const fs::path& servers) const; // writes config_prod.json; `servers` is the path of data/servers.json

private:
    std::string publishArchive(const std::string& device, const std::string& name,
                               const std::map<std::string, fs::path>& files) const;
    fs::path folderFor(const std::string& device) const;

    fs::path folder_;
    BuildHistory buildHistory_;
};

} // namespace assetc
