#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

#include <functional>
#include <string>

namespace hollyfen {

// Shows a network's login page in the game's web view. The login ends when the page opens the redirect address or an address that
// reports an error. `onOutcome` is called exactly once. The static functions manage the data that a login stores on the device.
struct WebLogin {
    std::string page;
    std::string guard = "-"; // the web view may only open addresses that begin with this; "-": any address
    std::string redirect;
    // True: the variables follow a "#" in the redirect address. False: they are a query that begins with "access_token".
    bool inFragment = true;
    // Gets the variables from the redirect address. Must call `finish` to end the login, either immediately or after a request to
    // a server.
    std::function<void(const rt::Value& variables, const LoginCall& finish)> onRedirect;
    LoginCall onOutcome; // called after the web view has closed
    double patience = 0; // time limit in milliseconds for a page that needs no input from the player; 0: no limit

    // If the device cannot show the page securely inside the game, this shows a toast and calls `onOutcome` before it returns.
    void start() const;

    // Each network has a store for data that is not secret. Tokens are kept in the secret store.
    static std::string storeOf(const std::string& network) { return "_" + network + "connect"; }
    static std::string secret(const std::string& network, const char* name); // empty if there is none
    static void keepSecret(const std::string& network, const char* name, const std::string& value);
    static void forget(const std::string& network); // deletes the network's store and its secrets
};

} // namespace hollyfen
