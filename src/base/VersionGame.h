#pragma once

#include <string>

namespace hollyfen {

// Build settings, and the game's version number in the forms that the log, the server requests and the saved settings use.
class VersionGame {
public:
    static constexpr bool SECURE = true; // true: the bodies of server requests and responses are Base64-encoded
    inline static bool DEBUG = true;
    static constexpr const char* build = "1";

    static const std::string& appVersionString();
    static const std::string& getVersion(); // for example "100300600" for version 1.3.60
    static std::string getVersionWithBuild();
    static std::string doAntiCache(const std::string& url);
    static std::string getPlatform();
    static std::string toNumericVersion(const std::string& dotted); // converts "1.3.60" to "100300600"
};

} // namespace hollyfen
