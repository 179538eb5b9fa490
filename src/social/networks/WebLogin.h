#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <string>

namespace hollyfen {

// A login on a network's own page, in the game's web view: it ends when the page goes on to the redirect address, or to one that
// tells of an error. It has one outcome at most. Also what such a login leaves on the device.
struct WebLogin {
    std::string page;
    std::string guard = "-"; // where the view has to stay
    std::string redirect;
    bool inFragment = true; // the variables follow a "#"; else they are a query that begins with the token
    // Gets the variables, and has to end the login with `finish`, at once or when it has asked a server.
    std::function<void(const rt::Value& variables, const std::function<void(bool success)>& finish)> onRedirect;
    std::function<void(bool success)> onOutcome; // the view is closed by then
    std::function<void()> onAbandoned;           // it was closed before, by the player or by another page

    void start() const; // where no page can be watched it fails inside the call, with a toast

    // The store of a network holds what is no secret; tokens lie in the secret store.
    static std::string storeOf(const std::string& network) { return "_" + network + "connect"; }
    static std::string secret(const std::string& network, const char* name); // empty: none
    static void keepSecret(const std::string& network, const char* name, const std::string& value);
    static void forget(const std::string& network); // the store and its secrets
};

} // namespace hollyfen
