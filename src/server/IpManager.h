#pragma once

#include <string>

namespace hollyfen {

// Addresses of a server for additional languages and of a proxy for pictures. Neither of them exists.
class IpManager {
public:
    // Returns the address of the server for additional languages. Empty, because there is no such server.
    static std::string getLangIp() { return {}; }
    // Returns the address from which a picture is loaded. There is no proxy, so the address stays the same.
    static std::string imgProxy(const std::string& address) { return address; }
};

} // namespace hollyfen
