#pragma once

#include "runtime/device/Device.h"

#include <functional>
#include <string>
#include <string_view>

namespace hollyfen {

// Shows web pages over the game, below a bar with a close button: the login and share pages of the social networks. The game
// ignores touches while a page is open. On devices that cannot show pages inside the game, the page opens in the player's
// browser, and a toast says so.
class WebBrowser {
public:
    // Settings and callbacks for one page. They are dropped when the page closes.
    struct Visit {
        std::string guard = "-"; // copied to `checkURL`
        // Called when the page goes to another allowed address, if possible before that address is loaded.
        std::function<void(const std::string& url)> onLocation;
        std::function<void()> onFailed; // called if the page cannot be loaded
        std::function<void()> onClosed; // called after the page was closed, by the player or by the game
    };

    static inline bool onScreen = false;
    static inline std::shared_ptr<rt::devices::WebView> webView; // null if no page is open
    // The page may only go to addresses that have the same scheme and host as this address, and whose path begins with its path.
    // "" or "-": all addresses are allowed.
    static inline std::string checkURL;

    // Returns false if pages cannot be shown inside the game. The game then cannot see which addresses a page leads to.
    static bool canWatchPages();
    static void show(const std::string& url, Visit visit);
    static void show(const std::string& url = {}) { show(url, {}); }
    // `touchable`: makes the game touchable again even if no page is open.
    static void close(bool touchable = true, bool byBackKey = false);
    static bool isAllowed(std::string_view url); // checks the address against `checkURL`
};

} // namespace hollyfen
