#pragma once

#include <string>

namespace hollyfen {

// What every social network can do for the game. Not built yet.
class SocApiNetwork {
public:
    virtual ~SocApiNetwork() = default;
    virtual std::string getLanguage() const { return "en"; } // of the player's account
};

} // namespace hollyfen
