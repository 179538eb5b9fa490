#pragma once

#include <functional>
#include <string>

namespace hollyfen {

class Dialog;
class SocNetworkButtonMobile;
class WallPostImageType;

// What the buttons of a level's windows share that lead to the player's friends. A guest who cannot log in never sees them.
class SocialButtons {
public:
    struct Post {
        std::string message;
        const WallPostImageType* picture;
        const char* tag;
        int level = 0;      // a post about a level counts for the quests
        std::string link{}; // JSON: a list of {text, href}
    };

    // Lays a connect button over that one for a guest, and gives it; none for everybody else. It goes with the window's layout.
    static SocNetworkButtonMobile* offerConnect(Dialog& window, const char* button);
    // Not for a guest, who is offered to connect, nor without a network, which a toast tells.
    static bool reachesFriends(Dialog& window, const char* button);

    // The button boasts where there is something to boast of and somebody to hear it; else it says "Continue" and closes.
    static void boastOrContinue(Dialog& window, const char* button, bool worthIt, const char* labelKey,
                                std::function<void()> boast);
    static void post(Dialog& window, const Post& post); // closes the window; the permission is asked for where it is missing

    // The child "btnInvite". Where it is hidden, the main button beside it takes the middle.
    static void wireInvite(Dialog& window, const char* mainButton, std::function<void()> invite);
};

} // namespace hollyfen
