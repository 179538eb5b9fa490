#pragma once

#include <functional>

namespace hollyfen {

// The result of a login to a social network, or of a check whether an earlier login is still valid.
enum class LoginOutcome {
    LoggedIn,
    Refused, // the social network has rejected the login, or the player has declined it on the login page
    Unknown, // for example because there was no response; an earlier login may still be valid
    Aborted, // the player has closed the login page, the device cannot show it, or the device's Facebook module has failed
};
using LoginCallback = std::function<void(LoginOutcome)>;

} // namespace hollyfen
