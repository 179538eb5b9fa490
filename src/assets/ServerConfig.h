#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// Addresses and keys of the game's servers. A settings file can replace the defaults.
class ServerConfig {
public:
    static const rt::Value& settings();
    // Returns false for unencrypted HTTP: an attacker could redirect the players' saves.
    static bool trusts(const std::string& address);
    // Returns the URL of a configuration that can contain new addresses of servers. Empty: there is no such configuration.
    static std::string remoteConfig();

    // Returns a copy of the settings in which the members of `newer` replace the old values.
    static rt::Value with(const rt::Value& newer);

    // Replaces the current settings with `own`. Settings that are missing in `own` get the values from data/servers.json.
    static void use(const rt::Value& own);
    // Uses the settings in a file. Throws a std::runtime_error if the file cannot be used.
    static void useFile(const std::string& path);
    // Uses the file from "--servers FILE" or HOLLYFEN_SERVERS. Removes the option from `arguments`.
    static void choose(std::vector<std::string>& arguments);
};

} // namespace hollyfen
