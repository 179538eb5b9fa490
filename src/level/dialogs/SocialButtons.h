#pragma once

#include <functional>
#include <string>

namespace hollyfen {

class Dialog;
class SocNetworkButtonMobile;
class WallPostImageType;

// Sets up the buttons for social networks in dialogs: to log in, to post a message and to invite friends.
class SocialButtons {
public:
    struct Post {
        std::string message;
        const WallPostImageType* picture;
        const char* sourceWindow;
        int level = 0;           // number of the level that the message is about; 0: none
        std::string linksJson{}; // links below the message, as a list of records {text, href}
    };

    // If the player is a guest who can log in, replaces `button` with a connect button and returns the connect button, which the
    // window owns. Otherwise, returns null.
    static SocNetworkButtonMobile* addConnectButtonForGuest(Dialog& window, const char* button);
    // Returns true if the player is logged in to a social network and online. Otherwise, offers a connect button or shows a
    // message.
    static bool ensureFriendsReachable(Dialog& window, const char* button);

    // Sets up a button that tells friends about a success. If no social network is available, the button only closes the window.
    static void setUpShareButton(Dialog& window, const char* button, const char* labelKey, std::function<void()> share);
    static void setUpContinueButton(Dialog& window, const char* button); // sets up a button that closes the window
    // Closes the window and posts the message to the social network. If the player has not allowed the game to post messages,
    // asks for this permission first.
    static void post(Dialog& window, const Post& post);

    // Sets up the button "btnInvite". If the player cannot use a social network, hides this button and moves its neighbour to the
    // middle.
    static void setUpInviteButtonBeside(Dialog& window, const char* neighbour, std::function<void()> invite);
};

} // namespace hollyfen
