#pragma once

#include <functional>
#include <string>

namespace hollyfen {

class Dialog;
class SocNetworkButtonMobile;
class WallPostImageType;

// Sets up the buttons for social networks in the dialogs around a level: buttons to log in, to post a message to friends and to
// invite friends. A guest who cannot log in does not see these buttons.
class SocialButtons {
public:
    struct Post {
        std::string message;
        const WallPostImageType* picture;
        const char* tag;
        int level = 0;      // number of the level that the message is about; 0: none
        std::string link{}; // links below the message, as a JSON list of records {text, href}
    };

    // If the player is a guest who can log in, replaces `button` with a connect button and returns the connect button. Otherwise
    // returns null. The connect button is disposed when the window is closed or rebuilt.
    static SocNetworkButtonMobile* offerConnect(Dialog& window, const char* button);
    // Returns true if the player is logged in to a social network and has an internet connection. If the player is a guest,
    // replaces `button` with a connect button. If the internet connection is missing, shows a message.
    static bool reachesFriends(Dialog& window, const char* button);

    // Sets up a button with which the player tells friends about a success. The button shows the text with the key `labelKey` and
    // calls `boast`. If `worthIt` is false or the player cannot use a social network, the button says "Continue" and closes the
    // window.
    static void boastOrContinue(Dialog& window, const char* button, bool worthIt, const char* labelKey,
                                std::function<void()> boast);
    // Closes the window and posts the message to the social network. If the player has not allowed the game to post messages,
    // asks for this permission first.
    static void post(Dialog& window, const Post& post);

    // Sets up the button "btnInvite", with which the player invites friends. If the player cannot use a social network, this
    // button is hidden and `mainButton` moves to the middle.
    static void wireInvite(Dialog& window, const char* mainButton, std::function<void()> invite);
};

} // namespace hollyfen
