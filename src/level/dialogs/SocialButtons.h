#pragma once

#include <functional>
#include <string>

namespace hollyfen {

class Dialog;
class SocNetworkButtonMobile;
class WallPostImageType;

// Sets up the buttons for social networks in dialogs: log in, post a message, invite friends.
class SocialButtons {
public:
    struct Post {
        std::string message;
        const WallPostImageType* picture;
        const char* tag;
        int level = 0;      // number of the level that the message is about; 0: none
        std::string link{}; // links below the message, as a JSON list of records {text, href}
    };

    // Replaces `button` with a connect button if the player is a guest who can log in.
    // Returns the connect button, which belongs to the window; null: none.
    static SocNetworkButtonMobile* offerConnect(Dialog& window, const char* button);
    // Returns true if the player is online and logged in to a social network.
    // If not, offers a connect button or shows a message.
    static bool checkFriendsReachable(Dialog& window, const char* button);

    // Sets up a button that tells friends about a success.
    // The button only closes the window if `worthIt` is false or no social network is available.
    static void shareOrContinue(Dialog& window, const char* button, bool worthIt, const char* labelKey,
                                std::function<void()> boast);
    // Closes the window and posts the message. Asks for the permission to post if it is missing.
    static void post(Dialog& window, const Post& post);

    // Sets up the button "btnInvite". Without a social network, hides it and centres `mainButton`.
    static void wireInvite(Dialog& window, const char* mainButton, std::function<void()> invite);
};

} // namespace hollyfen
