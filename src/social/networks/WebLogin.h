#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

#include <functional>
#include <string>

namespace hollyfen {

// Shows the login page of a social network in the game's web view. After the login, the page
// goes to the address `redirect` with the result.
struct WebLogin {
    std::string page;        // address of the login page
    std::string guard = "-"; // the web view may only open addresses that begin with this text; "-": it may open all addresses
    std::string redirect;
    // Tells where the address `redirect` contains the result of the login. True: after a "#". False: in the query, which then
    // begins with "access_token".
    bool inFragment = true;
    // Called when the login page has gone to the address `redirect`. `variables`: the parameters that this address contains, such
    // as the access token. The function must call `finish`, immediately or later.
    std::function<void(const rt::Value& variables, const LoginCall& finish)> onRedirect;
    LoginCall onOutcome; // called exactly once, after the web view has closed
    double timeout = 0;  // time limit for the login page in milliseconds; 0: no time limit

    // Opens the login page. If the device has no web view, or if `page` or `redirect` is not an HTTPS address, shows a message
    // instead and calls `onOutcome` immediately.
    void start() const;

    // Returns the name of the store for the data of this social network. Tokens are not in this store, but in the secret store.
    static std::string storeOf(const std::string& network) { return "_" + network + "connect"; }
    static std::string secret(const std::string& network, const char* name); // returns a token; empty: not stored
    static void keepSecret(const std::string& network, const char* name, const std::string& value);
    static void forget(const std::string& network); // deletes all stored data of this social network, including the tokens
};

} // namespace hollyfen
