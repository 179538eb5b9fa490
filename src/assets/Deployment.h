#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// Where this copy of the game finds its servers, and what it has agreed with them: the shipped data/servers.json, with a
// deployment's own settings laid over it. They are chosen before the game starts.
class Deployment {
public:
    static const rt::Value& settings();
    // Whether a file from there may name servers, which then get the save and the device's id. In the open, over plain http,
    // whoever sits on the way could name his own; and the built-in asset host only knows the shipped ones.
    static bool believes(const std::string& address);
    // Of the file that may bring newer addresses. Empty: none.
    static std::string remoteConfig();

    // The settings with newer ones laid over them.
    static rt::Value with(const rt::Value& newer);

    static void use(const rt::Value& own); // what it does not name stays as it is shipped
    // Both throw a runtime_error that says why the file is of no use.
    static void useFile(const std::string& path);
    static void choose(std::vector<std::string>& arguments); // takes "--servers FILE" out of them; else by HOLLYFEN_SERVERS
};

} // namespace hollyfen
