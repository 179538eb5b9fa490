#pragma once

#include "runtime/device/Scripted.h"
#include "world/World.h"

namespace world {

// One call to a scripted module that behaves. What the module knows lies in the world's state, so it outlives the game.
struct ModuleCall {
    World& world;
    rt::scripted::Module& module;
    std::string function;
    Value arguments; // a list

    // What the player or the system makes of a function whose outcome comes later: the module's `answers` under the function's
    // name, "ok" without one. The modules know "cancel", "fail" and "silent".
    std::string outcome() const { return module.answers[function].text("ok"); }
    void report(const std::string& event, const Value& data = {}) const; // in a later frame; never when it is to be silent
};

Value facebook(const ModuleCall& call);
Value store(const ModuleCall& call);
Value gameServices(const ModuleCall& call);
// The scripted view has come to an address. It follows the world's redirects, and on a page the player follows the link that
// the view's `answers` name under the page's name ("authorize", "share"): "ok" without one, "cancel", or "silent" for none.
void visit(World& world, rt::scripted::WebView& view, const std::string& url);

// Switches the modules on and lets them behave. The world has to live as long as they are called.
void connect(World& world, rt::scripted::Set& devices);
void openFacebookSession(World& world); // as a login in an earlier run would have left it

} // namespace world
