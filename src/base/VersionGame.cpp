#include "base/VersionGame.h"

#include "runtime/data/Utf8.h"
#include "runtime/device/Device.h"

namespace hollyfen {

const std::string& VersionGame::appVersionString() {
    static const std::string version = HOLLYFEN_VERSION;
    return version;
}

std::string VersionGame::toNumericVersion(const std::string& dotted) {
    std::string result;
    for (std::size_t from = 0; from <= dotted.size();) {
        const std::size_t dot = std::min(dotted.find('.', from), dotted.size());
        std::string part = dotted.substr(from, dot - from);
        if (part.size() == 1)
            part += "00";
        else if (part.size() == 2)
            part += "0";
        result += part;
        from = dot + 1;
    }
    return result;
}

const std::string& VersionGame::getVersion() {
    static const std::string version = toNumericVersion(appVersionString());
    return version;
}

std::string VersionGame::getVersionWithBuild() { return appVersionString() + " #" + build; }

std::string VersionGame::doAntiCache(const std::string& url) {
    return url + (url.find('?') == std::string::npos ? "?" : "&") + getVersion();
}

std::string VersionGame::getPlatform() {
    const std::string maker = rt::utf8::lower(rt::device().info->model());
    if (maker.find("ios") != std::string::npos) return "ios";
    if (maker.find("win") != std::string::npos) return "win";
    return "android";
}

} // namespace hollyfen
