#pragma once

#include <string>

namespace hollyfen {

// Addresses of files that are not on the servers named in the configuration.
class IpManager {
public:
    // Server for languages that do not ship with the game. Empty: there is none.
    static std::string getLangIp() { return {}; }
    static std::string imgProxy(const std::string& address) { return address; }
};

} // namespace hollyfen
