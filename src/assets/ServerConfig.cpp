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

void mergeInto(rt::Value base, const rt::Value& own) {
    for (const auto& [name, value] : own.members()) {
        if (value.isRecord() && base[name].isRecord())
            mergeInto(base[name], value);
        else
            base.set(name, value.copy());
    }
}

} // namespace

const rt::Value& ServerConfig::settings() { return currentSettings(); }

bool ServerConfig::isTrusted(const std::string& address) { return rt::ParsedUrl(address).isSecure(); }

std::string ServerConfig::remoteConfigUrl() {
    const std::string own = settings()["remote_config"].text(), ofAssets = settings()["assets"]["config"].text();
    const std::string& address = own.empty() ? ofAssets : own;
    if (isTrusted(address)) return address;
    if (rt::ParsedUrl(address).isWebPage())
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

void ServerConfig::useFile(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("Cannot read the settings file " + path + ": " + std::strerror(errno));
    std::stringstream text;
    text << file.rdbuf();
    std::string error;
    const rt::Value own = rt::json::parse(text.str(), &error).value_or(rt::Value());
    if (!own.isRecord())
        throw std::runtime_error("The settings file " + path + " does not contain a JSON record" +
                                 (error.empty() ? "" : ": " + error));
    useSettings(own);
}

void ServerConfig::useFileFromOptions(std::vector<std::string>& arguments) {
    const auto option = std::ranges::find(arguments, "--servers");
    if (option == arguments.end()) {
        if (const char* const path = std::getenv("HOLLYFEN_SERVERS"); path && *path) useFile(path);
        return;
    }
    if (option + 1 == arguments.end()) throw std::runtime_error("The option --servers needs the name of a settings file");
    useFile(option[1]);
    arguments.erase(option, option + 2);
}

} // namespace hollyfen
