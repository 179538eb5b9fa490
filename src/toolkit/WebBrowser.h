#pragma once

#include "runtime/device/Device.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Web pages over the game, below a bar with a close button: the logins and share pages of the social networks. The game beneath
// takes no touches meanwhile. Where no page can be shown inside the game it opens in the player's browser, and a toast says so.
class WebBrowser {
public:
    static inline bool onScreen = false;
    static inline std::shared_ptr<rt::devices::WebView> webView; // while a page is open; load pages into it and listen to it
    // A host, with or without the beginning of a path. Every address that the page moves to has to lie there. "" or "-": anything
    // goes. It stays until somebody sets it anew.
    static inline std::string checkURL;

    static void show(const std::string& url = {});
    static void close(bool touchable = true,
                      bool byBackKey = false);   // `touchable`: gives the touches back to the game in any case
    static bool isAllowed(std::string_view url); // by checkURL
};

} // namespace hollyfen
