#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The list "version.xml": which archives there are and in which version. Versions are only compared for being the same text.
class AssetVersions {
public:
    static constexpr const char* FILE_NAME = "version.xml";
    struct File {
        std::string name, version;
    };

    AssetVersions() = default;                                       // no assets at all
    static std::optional<AssetVersions> parse(std::string_view xml); // none when it is damaged

    const std::string& pack() const { return pack_; }
    const std::vector<File>& files() const { return files_; }
    std::vector<std::string> changedSince(const AssetVersions& local) const;

    // A list comes over plain HTTP, so a name in it must not reach beyond the downloads or over the game's own files.
    static bool isAllowed(std::string_view name);

private:
    std::string pack_ = "0.0";
    std::vector<File> files_;
};

} // namespace hollyfen
