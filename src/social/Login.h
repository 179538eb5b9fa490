#pragma once

namespace hollyfen {

// Tells whether the player can use a social network, and starts the login to Facebook.
class Login {
public:
    // Returns true if the player is logged in or can log in.
    // If not, the game hides everything that needs a login.
    static bool isPossible();
    // Returns true if somebody has already logged in to Facebook on this device.
    // The game then no longer promotes the login.
    static bool hasSucceededBefore();

    // Whether to use the last known state of the internet connection, or to check the connection again.
    enum class Check { LastKnown, Anew };
    // Starts the login to Facebook. If there is no internet connection, shows a toast instead.
    static void withFacebook(Check network);
};

} // namespace hollyfen
