#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The file "version.xml": a list of all asset archives with their versions. Versions are only checked for equality.
class AssetVersions {
public:
    static constexpr const char* FILE_NAME = "version.xml";
    struct File {
        std::string name, version;
    };

    AssetVersions() = default;                                       // creates an empty list, as if no assets were installed
    static std::optional<AssetVersions> parse(std::string_view xml); // returns nullopt if the XML text is damaged

    const std::string& listVersion() const { return listVersion_; } // returns the version of the file version.xml itself
    const std::vector<File>& files() const { return files_; }
    std::vector<std::string> archivesChangedSince(const AssetVersions& local) const;

    // Returns false if an archive with this name could overwrite other files. An attacker may have changed the names in
    // version.xml.
    static bool isAllowed(std::string_view name);

private:
    std::string listVersion_ = "0.0";
    std::vector<File> files_;
};

} // namespace hollyfen
