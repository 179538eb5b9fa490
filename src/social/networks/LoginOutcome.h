#pragma once

#include <functional>

namespace hollyfen {

// How a login has ended, or the question whether an earlier one still holds.
enum class LoginOutcome {
    Good,    // the network has told who the player is
    Refused, // by the network itself, or by the player on its page
    Silent,  // all else that can go wrong; it says nothing about the player
    Left,    // the player has closed the page, or the device cannot show one
};
using LoginCall = std::function<void(LoginOutcome)>;

} // namespace hollyfen
