#include "assets/ServerConfig.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/net/Http.h"
#include "runtime/net/ParsedUrl.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace hollyfen {
namespace {

rt::Value shippedSettings() {
    return rt::json::parse(rt::programFiles().read("data/servers.json").value_or("")).value_or(rt::Value::record());
}

rt::Value& currentSettings() {
    static rt::Value settings = shippedSettings();
    return settings;
}

// Copies all values from `newer` into `settings`. Values that are missing in `newer` stay as they are. This changes the caller's
// record, because copies of an rt::Value share their data.
void mergeInto(rt::Value settings, const rt::Value& newer) {
    for (const auto& [name, value] : newer.members()) {
        const bool areBothRecords = value.isRecord() && settings[name].isRecord();
        if (areBothRecords)
            mergeInto(settings[name], value); // replaces only the values that the inner record of `newer` contains
        else
            settings.set(name, value.copy());
    }
}

} // namespace

const rt::Value& ServerConfig::settings() { return currentSettings(); }

bool ServerConfig::isTrusted(const std::string& address) { return rt::ParsedUrl(address).isSecure(); }

// Returns the address of the remote configuration, a file on a web server that can contain new addresses of the game's servers.
// Returns an empty text if there is no safe address.
std::string ServerConfig::remoteConfigUrl() {
    // Read the address from the settings.
    std::string address = settings()["remote_config"].text();
    if (address.empty()) address = settings()["assets"]["config"].text();

    // Only use an address with HTTPS. Otherwise, an attacker could change the file and send the game to other servers.
    if (isTrusted(address)) return address;

    // Log an address that is not safe. An empty address or a local file is no reason for a warning.
    const bool isInsecureWebAddress = rt::ParsedUrl(address).isHttpOrHttps();
    if (isInsecureWebAddress)
        Log::e("[ServerConfig] New server addresses are not loaded, because this address does not use HTTPS:",
               rt::withoutQuery(address));

    return {};
}

rt::Value ServerConfig::settingsUpdatedWith(const rt::Value& newer) {
    rt::Value all = settings().copy();
    mergeInto(all, newer);
    return all;
}

void ServerConfig::useSettings(const rt::Value& own) {
    currentSettings() = shippedSettings();
    mergeInto(currentSettings(), own);
}

// Called if the game is started with its own settings file, for example with the option "--servers FILE". Uses the server
// addresses and other settings from this JSON file. Throws an exception if the file cannot be used.
void ServerConfig::useSettingsFile(const std::string& path) {
    // Read the whole file.
    std::ifstream file(path);
    if (!file) throw std::runtime_error("Cannot read the settings file " + path + ": " + std::strerror(errno));
    std::stringstream text;
    text << file.rdbuf();

    // The file must contain a JSON record, for example {"remote_config": "https://..."}.
    std::string error;
    const rt::Value fileSettings = rt::json::parse(text.str(), &error).value_or(rt::Value());
    if (!fileSettings.isRecord())
        throw std::runtime_error("The settings file " + path + " does not contain a JSON record" +
                                 (error.empty() ? "" : ": " + error));

    useSettings(fileSettings); // settings that are missing in the file get their default values
}

// Called when the program starts. The player can choose a file with other server settings, with the option "--servers FILE" or
// with the environment variable HOLLYFEN_SERVERS. Uses the settings in this file. `arguments`: the options of the program
void ServerConfig::useSettingsFileFromOptions(std::vector<std::string>& arguments) {
    // Without the option, use the environment variable, if it is set.
    const auto option = std::ranges::find(arguments, "--servers");
    if (option == arguments.end()) {
        const char* const path = std::getenv("HOLLYFEN_SERVERS");
        const bool isPathSet = path && *path;
        if (isPathSet) useSettingsFile(path);
        return;
    }

    // The name of the file comes after the option.
    const auto path = option + 1;
    if (path == arguments.end()) throw std::runtime_error("The option --servers needs the name of a settings file");
    useSettingsFile(*path);

    // Remove the option and the file name, because the rest of the program does not know them.
    arguments.erase(option, path + 1);
}

} // namespace hollyfen
