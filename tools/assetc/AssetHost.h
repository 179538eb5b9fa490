#pragma once

#include "Workshop.h"

#include <map>

namespace assetc {

// The folder that serves as the asset host. It contains "config_prod.json" and, below data/VERSION/, a folder for each kind of
// device with "version.xml" and one archive for each asset. The game unpacks the archives into its storage.
class AssetHost {
public:
    AssetHost(fs::path folder, Marks marks) : folder_(std::move(folder)), marks_(std::move(marks)) {}

    // `archives`: the files of each archive, by the archive's name. Each file is listed with the path that it gets on the device.
    void publish(const std::string& device, const std::map<std::string, std::map<std::string, fs::path>>& archives) const;
    void configure(const fs::path& servers) const;

private:
    fs::path folder_;
    Marks marks_;
};

} // namespace assetc
