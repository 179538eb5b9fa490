#pragma once

#include <string>

namespace hollyfen {

// Where things lie that do not come from the servers of the configuration.
class IpManager {
public:
    static std::string getLangIp() { return {}; } // of the languages that do not ship with the game: no server has them
    static std::string imgProxy(const std::string& address) { return address; }
};

} // namespace hollyfen
