#include "base/VersionGame.h"

#include "runtime/data/Utf8.h"
#include "runtime/device/Device.h"

namespace hollyfen {

const std::string& VersionGame::appVersionString() {
    static const std::string version = HOLLYFEN_VERSION;
    return version;
}

// Converts the game's version to the format that the servers expect. Each part of the version gets three digits, with zeros added
// on the right. For example, "1.3.60" becomes "100" + "300" + "600", which is "100300600".
std::string VersionGame::toNumericVersion(const std::string& dotted) {
    constexpr std::size_t digitsPerPart = 3;
    std::string result;
    for (std::size_t from = 0; from <= dotted.size();) {
        // Take the next part. It ends at a dot or at the end of the text.
        const std::size_t dot = std::min(dotted.find('.', from), dotted.size());
        std::string part = dotted.substr(from, dot - from);

        // Add zeros until the part has three digits. An empty part stays empty.
        if (!part.empty())
            while (part.size() < digitsPerPart) part += '0';
        result += part;

        from = dot + 1; // the next part begins after the dot
    }
    return result;
}

const std::string& VersionGame::getVersion() {
    static const std::string version = toNumericVersion(appVersionString());
    return version;
}

std::string VersionGame::getVersionWithBuild() { return appVersionString() + " #" + build; }

std::string VersionGame::doAntiCache(const std::string& url) {
    const bool hasQuery = url.find('?') != std::string::npos;
    return url + (hasQuery ? "&" : "?") + getVersion();
}

std::string VersionGame::getPlatform() {
    const std::string model = rt::utf8::lower(rt::device().info->model());
    if (model.find("ios") != std::string::npos) return "ios";
    if (model.find("win") != std::string::npos) return "win";
    return "android";
}

} // namespace hollyfen
