#pragma once

#include "runtime/device/Device.h"

#include <functional>
#include <string>
#include <string_view>

namespace hollyfen {

// Web pages over the game, below a bar with a close button: the logins and
// share pages of the social networks. The game beneath takes no touches
// meanwhile. Where no page can be shown inside the game it opens in the
// player's browser, and a toast says so.
class WebBrowser {
public:
    // All of it ends with its showing.
    struct Visit {
        std::string guard = "-";                                // becomes `checkURL`
        std::function<void(const std::string& url)> onLocation; // each allowed address after the first, before it is
                                                                // fetched
        std::function<void()> onFailed;                         // the page cannot be loaded
        std::function<void()> onClosed;                         // by whomever
    };

    static inline bool onScreen = false;
    static inline std::shared_ptr<rt::devices::WebView> webView; // while a page is open; its listeners go when it closes
    // Scheme, host and the beginning of a path. Every address that the page moves
    // to has to lie there. "" or "-": anything goes.
    static inline std::string checkURL;

    static bool canWatchPages(); // false: they open outside, and nobody learns
                                 // what happens there
    static void show(const std::string& url, Visit visit);
    static void show(const std::string& url = {}) { show(url, {}); }
    static void close(bool touchable = true,
                      bool byBackKey = false);   // `touchable`: gives the touches
                                                 // back to the game in any case
    static bool isAllowed(std::string_view url); // by checkURL
};

} // namespace hollyfen
