#pragma once

#include "runtime/device/Device.h"

#include <functional>
#include <string>
#include <string_view>

namespace hollyfen {

// Shows web pages of the social networks in front of the game. If the device does not support this, uses the player's web
// browser.
class WebBrowser {
public:
    // Settings and callbacks for one page. They are forgotten when the page closes.
    struct PageOptions {
        std::string allowedUrlPrefix = "-"; // "-": the page can open all addresses
        // Called when the page goes to a new address that `allowedUrlPrefix` allows. If the device supports this, the function is
        // called before the page loads the address.
        std::function<void(const std::string& url)> onNewUrl;
        std::function<void()> onFailed; // called if the page cannot be loaded
        std::function<void()> onClosed; // called after the player or the game has closed the page
    };

    static inline bool onScreen = false; // true while a page covers the game; false if the page opens in the player's web browser
    // Null if no page is open. If the player closes a page in their own web browser, the game does not notice this. So the page
    // counts as open until the game closes it or opens another page.
    static inline std::shared_ptr<rt::devices::WebView> webView;
    // The page can only open addresses that begin with this text. "" or "-": the page can open all addresses.
    static inline std::string checkURL;

    // Returns true if the game can find out which addresses a page opens. This is only possible if the device shows pages inside
    // the game.
    static bool canTrackPageUrls();
    static void show(const std::string& url, PageOptions options);
    static void show(const std::string& url = {}) { show(url, {}); }
    // The next three functions close the page, if one is open, and enable touches in the game.
    static void close(); // also enables touches if no page is open
    static void closeIfOpen();
    static void closeByBackKey();                // also hides the spinner and enables touches if no page is open
    static bool isAllowed(std::string_view url); // see `checkURL`
};

} // namespace hollyfen
