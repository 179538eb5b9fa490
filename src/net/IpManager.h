#pragma once

#include <string>

namespace hollyfen {

// Not built yet.
class IpManager {
public:
    static inline bool secure = false;
    static std::string getLangIp() { return {}; } // of the languages that do not ship with the game
    static std::string imgProxy(const std::string& address) { return address; }
};

} // namespace hollyfen
