#pragma once

#include "runtime/device/Device.h"

#include <functional>
#include <string>
#include <string_view>

namespace hollyfen {

// Shows the web pages of the social networks, on which the player can log in or share something. The page covers the game, except
// for a bar with a close button. While a page is open, the game ignores touches. If the device cannot show pages inside the game,
// the page opens in the player's web browser, and a short message tells the player about this.
class WebBrowser {
public:
    // Settings and callbacks for one page. They are forgotten when the page closes.
    struct Visit {
        std::string guard = "-"; // limits the addresses that the page can open; see `checkURL`
        // Called when the page goes to a new address that `checkURL` allows. If the device supports this, the function is called
        // before the page loads the address.
        std::function<void(const std::string& url)> onLocation;
        std::function<void()> onFailed; // called if the page cannot be loaded
        std::function<void()> onClosed; // called after the player or the game has closed the page
    };

    static inline bool onScreen = false;                         // true while a page covers the game
    static inline std::shared_ptr<rt::devices::WebView> webView; // null if no page is open
    // Limits the addresses that the page can open. They must have the same scheme and host as `checkURL`, and their path must
    // begin with the path of `checkURL`. If `checkURL` is "" or "-", the page can open all addresses.
    static inline std::string checkURL;

    // Returns true if the game can find out which addresses a page opens. This is only possible if the device shows pages inside
    // the game.
    static bool canWatchPages();
    static void show(const std::string& url, Visit visit);
    static void show(const std::string& url = {}) { show(url, {}); }
    // Closes the page, if one is open. If `touchable` is true, the game reacts to touches again, even if no page was open.
    static void close(bool touchable = true, bool byBackKey = false);
    static bool isAllowed(std::string_view url); // returns true if `checkURL` allows this address
};

} // namespace hollyfen
