#pragma once

#include <functional>

namespace hollyfen {

// The result of a login to a social network, or of a check whether an earlier login is still valid.
enum class LoginOutcome {
    Good,    // the player is logged in
    Refused, // the social network has rejected the login, or the player has declined it on the login page
    Silent,  // the result is unknown, for example because there was no response; an earlier login may still be valid
    Left,    // the player has closed the login page, the device cannot show it, or the device's Facebook module has failed
};
using LoginCall = std::function<void(LoginOutcome)>;

} // namespace hollyfen
