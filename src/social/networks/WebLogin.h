#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

#include <functional>
#include <string>

namespace hollyfen {

// Shows the login page of a social network in the game's web view. After the login, the page
// goes to the address `redirectUrl` with the result.
struct WebLogin {
    std::string pageUrl;
    std::string allowedUrlPrefix = "-"; // "-": the web view may open all addresses
    std::string redirectUrl;
    // Tells where the address `redirectUrl` contains the result of the login. True: after a "#". False: in the query, which then
    // begins with "access_token".
    bool isResultInUrlFragment = true;
    // Called when the login page has gone to the address `redirectUrl`. `variables`: the parameters that this address contains,
    // such as the access token. The function must call `finish`, immediately or later.
    std::function<void(const rt::Value& variables, const LoginCallback& finish)> onRedirect;
    LoginCallback onOutcome; // called exactly once, after the web view has closed
    double timeout = 0;      // time limit for the login page in milliseconds; 0: no time limit

    // Opens the login page. If the device has no web view, or if `pageUrl` or `redirectUrl` is not an HTTPS address, shows a
    // message instead and calls `onOutcome` immediately.
    void start() const;

    // Returns the name of the store for the data of this social network. Tokens are not in this store, but in the secret store.
    static std::string storageNameOf(const std::string& network) { return "_" + network + "connect"; }
    static std::string storedToken(const std::string& network, const char* name); // empty: not stored
    static void storeToken(const std::string& network, const char* name, const std::string& value);
    static void deleteStoredLogin(const std::string& network); // also deletes the tokens
};

} // namespace hollyfen
