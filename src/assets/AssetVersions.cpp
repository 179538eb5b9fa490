#include "assets/AssetVersions.h"

#include "base/log/Log.h"
#include "runtime/data/Xml.h"

#include <algorithm>

namespace hollyfen {

// Called for each archive name in the downloaded list version.xml. An archive is a ZIP file with pictures. An attacker may have
// changed the list. Returns false if an archive with this name could overwrite other files.
bool AssetVersions::isAllowed(std::string_view name) {
    // Accept only names that end in ".zip". The game's own files have other endings, so a download cannot overwrite them. Also
    // reject names that could lead to another folder or drive.
    if (!name.ends_with(".zip") || name.front() == '/' || name.find_first_of("\\:") != name.npos) return false;

    // Reject folder names with a dot. A folder could be named "..", or have the name of a file that the game must write, such as
    // "version.xml".
    const std::size_t lastSlash = name.rfind('/');
    const bool hasFolderWithDot = lastSlash != name.npos && name.find('.') < lastSlash;
    if (hasFolderWithDot) return false;

    // Reject invisible characters, such as line feeds.
    const auto isControlCharacter = [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7f'; };
    return std::ranges::none_of(name, isControlCharacter);
}

// Reads the text of the file version.xml. This file lists all archives (ZIP files with pictures) and their versions, for example:
// <data><version v="12"><file name="map.zip" v="3"/></version></data>
std::optional<AssetVersions> AssetVersions::parse(std::string_view xml) {
    // Without the element "version", the text is damaged.
    const auto root = rt::xml::parse(xml);
    const rt::xml::Element* const version = root ? root->child("version") : nullptr;
    if (!version) return {};

    // Add each file to the list, except files with a dangerous name.
    AssetVersions list;
    list.listVersion_ = version->attribute("v");
    for (const rt::xml::Element& file : version->children) {
        if (file.name != "file") continue;
        const std::string name = file.attribute("name");
        if (isAllowed(name))
            list.files_.push_back({name, file.attribute("v")});
        else
            Log::e("[AssetVersions] version.xml contains a file name that is not allowed:", name);
    }

    // The text can also name the version of the game for which it was made. This is only logged.
    if (const rt::xml::Element* const app = root->child("app"))
        Log::add("[AssetVersions] version.xml belongs to version", app->attribute("v"), "of the game");
    return list;
}

// Returns the names of the archives that the game must download. This object is the server's list of archives, and `local` is the
// list of the installed archives.
std::vector<std::string> AssetVersions::archivesChangedSince(const AssetVersions& local) const {
    std::vector<std::string> changed;

    // If both lists have the same version, nothing has changed.
    if (listVersion_ == local.listVersion_) return changed;

    // An archive must be downloaded if it is not installed yet, or if the installed archive has another version.
    for (const File& file : files_) {
        const auto localFile = std::ranges::find(local.files_, file.name, &File::name);
        const bool isUpToDate = localFile != local.files_.end() && localFile->version == file.version;
        if (!isUpToDate) changed.push_back(file.name);
    }
    return changed;
}

} // namespace hollyfen
