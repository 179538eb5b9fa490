#pragma once

namespace hollyfen {

// Whether a social network is within the player's reach. A guest for whom it is not sees nothing that only leads to a login: no
// connect button, no top list, no boasting, inviting or asking.
class Login {
public:
    static bool isPossible();         // he is logged in, or the device has a social module and a game server is named
    static bool hasSucceededBefore(); // with Facebook, on this device: he needs no invitation

    enum class Check { LastKnown, Anew };
    static void withFacebook(Check network); // under the spinner; without a network a toast says so
};

} // namespace hollyfen
