#pragma once

namespace hollyfen {

// Tells whether the player can use a social network, and starts the login to Facebook.
class Login {
public:
    // Returns true if the player is logged in or can log in. Otherwise, the game hides everything that needs a login.
    static bool isPossible();
    // Returns true if somebody has logged in to Facebook on this device before. In this case, the game does not show the dialog
    // that promotes the login.
    static bool hasSucceededBefore();

    // How to find out whether there is an internet connection: use the result of the last check, or check again.
    enum class NetworkCheck { UseLastResult, CheckAgain };
    // Starts the login to Facebook. If there is no internet connection, shows a toast instead.
    static void logInToFacebook(NetworkCheck network);
};

} // namespace hollyfen
