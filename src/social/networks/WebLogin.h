#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

#include <functional>
#include <string>

namespace hollyfen {

// A login on a network's own page, in the game's web view: it ends when the page goes on to the redirect address, or to one that
// tells of an error. It has exactly one outcome. Also what such a login leaves on the device.
struct WebLogin {
    std::string page;
    std::string guard = "-"; // where the view has to stay
    std::string redirect;
    bool inFragment = true; // the variables follow a "#"; else they are a query that begins with the token
    // Gets the variables, and has to end the login with `finish`, at once or when it has asked a server.
    std::function<void(const rt::Value& variables, const LoginCall& finish)> onRedirect;
    LoginCall onOutcome; // the view is closed by then
    double patience = 0; // milliseconds, for a page that needs no player; 0: he takes as long as he likes

    void start() const; // where no page can be watched it is over inside the call, with a toast

    // The store of a network holds what is no secret; tokens lie in the secret store.
    static std::string storeOf(const std::string& network) { return "_" + network + "connect"; }
    static std::string secret(const std::string& network, const char* name); // empty: none
    static void keepSecret(const std::string& network, const char* name, const std::string& value);
    static void forget(const std::string& network); // the store and its secrets
};

} // namespace hollyfen
