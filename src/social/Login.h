#pragma once

namespace hollyfen {

// Tells whether the player can use a social network. If a guest cannot log in, the game hides everything that needs a login: the
// connect button, top lists, and the buttons for boasting, inviting friends and asking them for help.
class Login {
public:
    // Returns true if the player is logged in, or if the device has a social module and a game server is configured.
    static bool isPossible();
    // Returns true if the player has logged in to Facebook on this device before. The game then skips the dialog that promotes
    // the login.
    static bool hasSucceededBefore();

    enum class Check { LastKnown, Anew };
    static void withFacebook(Check network); // shows a spinner during the network check and a toast if there is no network
};

} // namespace hollyfen
