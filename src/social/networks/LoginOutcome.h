#pragma once

#include <functional>

namespace hollyfen {

// The result of a login, or of the check whether an earlier login is still valid.
enum class LoginOutcome {
    Good,    // the network has identified the player
    Refused, // the network has refused the login, or the player has declined it on the network's page
    Silent,  // any other failure, for example no response; the player may still be logged in
    Left,    // the player has closed the login page, or the device cannot show it
};
using LoginCall = std::function<void(LoginOutcome)>;

} // namespace hollyfen
