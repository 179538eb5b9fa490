#include "AssetHostFolder.h"

#include "runtime/data/Json.h"
#include "runtime/data/Utf8.h"
#include "runtime/data/Xml.h"
#include "runtime/data/Zip.h"

#include <fmt/ranges.h>

namespace assetc {
namespace {

// Removes all settings that are not texts, and all empty texts. The game downloads the remaining settings, and they replace the
// settings in the player's own file (option --servers). So an empty address would switch off the player's own server.
void removeAllButAddresses(rt::Value settings) {
    std::vector<std::string> others;
    for (const auto& [name, value] : settings.members()) {
        const std::string lower = rt::utf8::lower(name);
        if (value.isRecord()) removeAllButAddresses(value);
        const bool isAddress = value.isText() && !value.text().empty(),
                   isSecret = lower.ends_with("key") || lower.ends_with("secret");
        // Remove secrets too, because anybody can read the published file.
        if (isSecret || (!isAddress && value.members().empty())) others.push_back(name);
    }
    for (const std::string& name : others) settings.remove(name);
}

} // namespace

void AssetHostFolder::publishArchives(const std::string& device,
                                      const std::map<std::string, std::map<std::string, fs::path>>& archives) const {
    const fs::path shelf = folder_ / "data" / HOLLYFEN_VERSION / device;
    std::vector<std::string> lines(archives.size());
    runInParallel(archives.size(), [&](std::size_t i) {
        const auto& [name, files] = *std::next(archives.begin(), std::ptrdiff_t(i));
        std::vector<rt::zip::Entry> entries;
        SourceDigest content;
        for (const auto& [path, file] : files) {
            entries.push_back({path, readFile(file)});
            content.add(path, entries.back().data);
        }
        const std::string version = content.digest().substr(0, 12), archive = name + ".zip",
                          mark = HOLLYFEN_VERSION "/" + device + "/" + archive;
        lines[i] = fmt::format("<file name=\"{}\" v=\"{}\"/>\n", rt::xml::escape(archive), version);
        if (fs::exists(shelf / archive) && storedDigests_.isUpToDate(mark, version)) return;
        storedDigests_.remove(mark);
        writeFile(shelf / archive, rt::zip::write(entries));
        storedDigests_.set(mark, version);
    });
    for (const fs::path& old : filesBelow(shelf, ".zip"))
        if (!archives.contains(old.stem().string())) fs::remove(old);

    // Write the list of archives last, so that it never names a missing archive. If the list's version has not changed, the game
    // downloads nothing.
    SourceDigest all;
    for (const std::string& line : lines) all.add(device, line);
    writeIfChanged(shelf / "version.xml", fmt::format("<data>\n<app v=\"{}\"/>\n<version v=\"{}\">\n{}</version>\n</data>\n",
                                                      HOLLYFEN_VERSION, all.digest().substr(0, 12), fmt::join(lines, "")));
}

void AssetHostFolder::writeConfiguration(const fs::path& servers) const {
    std::string error;
    std::optional<rt::Value> config = rt::json::parse(readFile(servers), &error);
    if (!config) throw Fault(fmt::format("{}: {}", servers.string(), error));
    // Do not publish these three addresses. Without them, the game downloads its assets from this host, and requests
    // config_prod.json from this host to test the internet connection.
    for (const char* elsewhere : {"update", "update_backup", "internet_static"}) config->remove(elsewhere);
    removeAllButAddresses(*config);
    writeIfChanged(folder_ / "config_prod.json", rt::json::write(*config, {2}) + "\n");
}

} // namespace assetc
