#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// The settings of the game's servers, such as addresses and keys. A settings file (see `useSettingsFileFromOptions`) can replace
// the defaults in data/servers.json.
class ServerConfig {
public:
    static const rt::Value& settings();
    // Returns true if a configuration from `address` may change the servers' addresses. Unencrypted HTTP is not allowed, because
    // an attacker could redirect the players' saves.
    static bool isTrusted(const std::string& address);
    // Returns the URL of a configuration that can contain new addresses of servers. Empty: there is no such configuration.
    static std::string remoteConfigUrl();

    // Returns a copy of the settings in which the members of `newer` replace the old values.
    static rt::Value settingsUpdatedWith(const rt::Value& newer);

    // Replaces the current settings with `own`. Settings that are missing in `own` get the values from data/servers.json.
    static void useSettings(const rt::Value& own);
    // Uses the settings in a file. Throws a std::runtime_error if the file cannot be used.
    static void useSettingsFile(const std::string& path);
    // Calls `useSettingsFile` for the file in the option "--servers FILE" or in the environment variable HOLLYFEN_SERVERS.
    // Removes the option from `arguments`.
    static void useSettingsFileFromOptions(std::vector<std::string>& arguments);
};

} // namespace hollyfen
