#include "AssetHostFolder.h"

#include "runtime/data/Json.h"
#include "runtime/data/Utf8.h"
#include "runtime/data/Xml.h"
#include "runtime/data/Zip.h"

#include <fmt/ranges.h>

namespace assetc {
namespace {

// Removes everything from `settings` that must not be published. Only texts remain, such as the addresses of servers. The
// caller's record changes too, because `settings` refers to the same record.
void cleanForPublishing(rt::Value settings) {
    // Collect the names of the unwanted settings. They are removed after the loop, because the loop still reads the record.
    std::vector<std::string> unwanted;
    for (const auto& [name, value] : settings.members()) {
        if (value.isRecord()) cleanForPublishing(value);

        // Anybody can read the published file, so it must not contain keys and secrets.
        const std::string lower = rt::utf8::lower(name);
        const bool isSecret = lower.ends_with("key") || lower.ends_with("secret");

        // Empty texts and records are unwanted too. The game prefers the published settings to the player's own file (option
        // --servers). So an empty address would switch off the player's own server.
        const bool isFilledText = value.isText() && !value.text().empty();
        const bool isFilledRecord = !value.members().empty();
        if (isSecret || !(isFilledText || isFilledRecord)) unwanted.push_back(name);
    }
    for (const std::string& name : unwanted) settings.remove(name);
}

} // namespace

fs::path AssetHostFolder::folderFor(const std::string& device) const { return folder_ / "data" / HOLLYFEN_VERSION / device; }

// Writes the archive NAME.zip, unless it is up to date. The game downloads this archive. `files` contains the path inside the
// archive and the file on this computer. Returns the archive's version, which is a hash of its content.
std::string AssetHostFolder::publishArchive(const std::string& device, const std::string& name,
                                            const std::map<std::string, fs::path>& files) const {
    // Read all files, and calculate the version from their paths and their content.
    std::vector<rt::zip::Entry> entries;
    SourceDigest content;
    for (const auto& [path, file] : files) {
        entries.push_back({path, readFile(file)});
        content.add(path, entries.back().data);
    }
    const std::string version = content.digest().substr(0, 12), archive = name + ".zip";

    // If the archive already exists in this version, keep it.
    const fs::path archiveFile = folderFor(device) / archive;
    const std::string product = HOLLYFEN_VERSION "/" + device + "/" + archive; // the archive's name in `buildHistory_`
    if (fs::exists(archiveFile) && buildHistory_.isUpToDate(product, version)) return version;

    // Write the archive, and store its version at the end. If writing fails, the archive must not seem up to date.
    buildHistory_.remove(product);
    writeFile(archiveFile, rt::zip::write(entries));
    buildHistory_.set(product, version);
    return version;
}

// Writes the zip archives that the game downloads, and a list of these archives. `device`: the kind of device for which the
// archives are made, for example "AND_HD". `archives`: for each archive its name and its files. For each file, the inner map
// contains the path inside the archive, and the file on this computer.
void AssetHostFolder::publishArchives(const std::string& device,
                                      const std::map<std::string, std::map<std::string, fs::path>>& archives) const {
    const fs::path folder = folderFor(device);

    // Write the archives on all processor cores at the same time. `lines` contains the line of each archive in the list.
    std::vector<std::string> lines(archives.size());
    runInParallel(archives.size(), [&](std::size_t i) {
        const auto& [name, files] = *std::next(archives.begin(), std::ptrdiff_t(i)); // the archive with the number i
        const std::string version = publishArchive(device, name, files);
        lines[i] = fmt::format("<file name=\"{}\" v=\"{}\"/>\n", rt::xml::escape(name + ".zip"), version);
    });

    // Delete archives from earlier runs that are no longer needed.
    for (const fs::path& old : filesBelow(folder, ".zip"))
        if (!archives.contains(old.stem().string())) fs::remove(old);

    // Calculate the version of the whole list. It changes when any archive changes. If the version is still the same, the game
    // downloads nothing.
    SourceDigest all;
    for (const std::string& line : lines) all.add(device, line);

    // Write the list last, so that it never names an archive that does not exist yet.
    writeIfChanged(folder / "version.xml", fmt::format("<data>\n<app v=\"{}\"/>\n<version v=\"{}\">\n{}</version>\n</data>\n",
                                                       HOLLYFEN_VERSION, all.digest().substr(0, 12), fmt::join(lines, "")));
}

// Writes the file config_prod.json, which the game downloads. It contains the settings from the file `servers`,
// except for those that must not be published.
void AssetHostFolder::writeConfiguration(const fs::path& servers) const {
    // Read the settings.
    std::string error;
    std::optional<rt::Value> config = rt::json::parse(readFile(servers), &error);
    if (!config) throw Fault(fmt::format("{}: {}", servers.string(), error));

    // Do not publish these three addresses. Without them, the game downloads its assets from this host, and requests
    // config_prod.json from this host to test the internet connection.
    for (const char* elsewhere : {"update", "update_backup", "internet_static"}) config->remove(elsewhere);

    cleanForPublishing(*config); // removes secrets and empty settings
    writeIfChanged(folder_ / "config_prod.json", rt::json::write(*config, {2}) + "\n");
}

} // namespace assetc
