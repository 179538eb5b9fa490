#pragma once

#include <functional>
#include <string>

namespace hollyfen {

class Dialog;
class SocNetworkButtonMobile;
class WallPostImageType;

// Helpers for the buttons with which the player logs in, posts to friends or invites them. These buttons are hidden if the player
// is a guest who cannot log in.
class SocialButtons {
public:
    struct Post {
        std::string message;
        const WallPostImageType* picture;
        const char* tag;
        int level = 0;      // the level that the post is about, which counts for the quests; 0: none
        std::string link{}; // JSON text: a list of {text, href}
    };

    // If the player is a guest, covers `button` with a connect button and returns it; null for other players. The connect button
    // is removed together with the window's layout.
    static SocNetworkButtonMobile* offerConnect(Dialog& window, const char* button);
    // Returns true if the player's friends can be reached. A guest gets a connect button instead. If there is no network, a toast
    // says so.
    static bool reachesFriends(Dialog& window, const char* button);

    // Lets `button` call `boast` if `worthIt` is true and the player can log in. Otherwise the button says "Continue" and closes
    // the window.
    static void boastOrContinue(Dialog& window, const char* button, bool worthIt, const char* labelKey,
                                std::function<void()> boast);
    static void post(Dialog& window, const Post& post); // closes the window; asks for the permission to post if it is missing

    // Sets up the invite button, the child "btnInvite". If the player cannot log in, the invite button is hidden and `mainButton`
    // moves to the middle.
    static void wireInvite(Dialog& window, const char* mainButton, std::function<void()> invite);
};

} // namespace hollyfen
