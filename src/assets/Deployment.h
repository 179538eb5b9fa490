#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// The addresses of the game's servers, and the keys and options for these servers. The default settings are in the shipped file
// data/servers.json. Anyone who runs servers for the game can replace some of these settings with their own settings file, which
// is chosen before the game starts.
class Deployment {
public:
    static const rt::Value& settings();
    // Returns true if a configuration from `address` is allowed to change the addresses of the servers. The address must use
    // HTTPS or belong to this computer. If the configuration came over unencrypted HTTP, an attacker could replace the servers
    // with their own and receive the players' saves. Returns false for a configuration file that is shipped with the game,
    // because this file contains no new addresses.
    static bool believes(const std::string& address);
    // Returns the URL of a configuration that can contain new addresses of servers. Empty: there is no such configuration.
    static std::string remoteConfig();

    // Returns a copy of the settings in which the members of `newer` replace the old values.
    static rt::Value with(const rt::Value& newer);

    // Replaces the current settings with `own`. Settings that are missing in `own` get the values from data/servers.json.
    static void use(const rt::Value& own);
    // Uses the settings in a file. Throws a std::runtime_error if the file cannot be used.
    static void useFile(const std::string& path);
    // Looks for the option "--servers FILE", uses the settings in this file and removes the option from `arguments`. Without this
    // option, uses the file that is named in the environment variable HOLLYFEN_SERVERS, if any. Throws a std::runtime_error if
    // the file cannot be used.
    static void choose(std::vector<std::string>& arguments);
};

} // namespace hollyfen
