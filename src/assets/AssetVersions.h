#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The list "version.xml" with all asset archives and their versions. Versions are only compared for equality.
class AssetVersions {
public:
    static constexpr const char* FILE_NAME = "version.xml";
    struct File {
        std::string name, version;
    };

    AssetVersions() = default;                                       // no assets installed
    static std::optional<AssetVersions> parse(std::string_view xml); // nullopt if the list is damaged

    const std::string& pack() const { return pack_; }
    const std::vector<File>& files() const { return files_; }
    std::vector<std::string> changedSince(const AssetVersions& local) const;

    // The list may come over unencrypted HTTP. A name in it must not lead out of the downloads folder or overwrite the game's own
    // files.
    static bool isAllowed(std::string_view name);

private:
    std::string pack_ = "0.0";
    std::vector<File> files_;
};

} // namespace hollyfen
