#include "assets/Deployment.h"

#include "runtime/data/Json.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace hollyfen {
namespace {

rt::Value shipped() { return rt::json::parse(rt::bundle().read("data/servers.json").value_or("")).value_or(rt::Value::record()); }

rt::Value& present() {
    static rt::Value settings = shipped();
    return settings;
}

void layOver(rt::Value base, const rt::Value& own) {
    for (const auto& [name, value] : own.members()) {
        if (value.isRecord() && base[name].isRecord())
            layOver(base[name], value);
        else
            base.set(name, value.copy());
    }
}

} // namespace

const rt::Value& Deployment::settings() { return present(); }

std::string Deployment::remoteConfig() {
    const std::string own = settings()["remote_config"].text(), ofAssets = settings()["assets"]["config"].text();
    if (!own.empty()) return own;
    return ofAssets.starts_with("http://") || ofAssets.starts_with("https://") ? ofAssets : "";
}

void Deployment::use(const rt::Value& own) {
    present() = shipped();
    layOver(present(), own);
}

void Deployment::useFile(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("Cannot read the settings " + path + ": " + std::strerror(errno));
    std::stringstream text;
    text << file.rdbuf();
    std::string error;
    const rt::Value own = rt::json::parse(text.str(), &error).value_or(rt::Value());
    if (!own.isRecord())
        throw std::runtime_error("The settings " + path + " are no JSON record" + (error.empty() ? "" : ": " + error));
    use(own);
}

void Deployment::choose(std::vector<std::string>& arguments) {
    const auto option = std::ranges::find(arguments, "--servers");
    if (option == arguments.end()) {
        if (const char* const path = std::getenv("HOLLYFEN_SERVERS"); path && *path) useFile(path);
        return;
    }
    if (option + 1 == arguments.end()) throw std::runtime_error("--servers needs the name of a file");
    useFile(option[1]);
    arguments.erase(option, option + 2);
}

} // namespace hollyfen
