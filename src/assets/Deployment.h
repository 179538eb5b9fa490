#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// The addresses of the game's servers, with the keys and options that go with them. They come from the shipped data/servers.json.
// A deployment can override them with its own file, which is chosen before the game starts.
class Deployment {
public:
    static const rt::Value& settings();
    // Whether a configuration from this address may change the servers' addresses. The servers receive the save and the device's
    // id, so the address must use https or belong to this machine: over plain http, an attacker could insert other servers. A
    // configuration file that came with the game is not accepted either, because it only knows the shipped addresses.
    static bool believes(const std::string& address);
    // Address of the remote file with newer server addresses. Empty: none.
    static std::string remoteConfig();

    // Returns a copy of the settings, overridden by `newer`.
    static rt::Value with(const rt::Value& newer);

    static void use(const rt::Value& own); // settings missing in `own` keep their shipped values
    // `useFile` and `choose` throw a runtime_error with the reason if the file cannot be used.
    static void useFile(const std::string& path);
    // Uses the file of the option "--servers FILE" and removes the option from `arguments`. Without this option, uses the file
    // that the environment variable HOLLYFEN_SERVERS names.
    static void choose(std::vector<std::string>& arguments);
};

} // namespace hollyfen
