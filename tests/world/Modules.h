#pragma once

#include "runtime/device/Scripted.h"
#include "world/World.h"

namespace world {

// A call from the game to a simulated device module, such as the store. The data of all modules is part of the world's state, so
// the data is kept when the game restarts.
struct ModuleCall {
    World& world;
    rt::scripted::Module& module;
    std::string function;
    Value arguments; // a list

    // Some functions report their result later, by an event. This is the result that they must report: "ok" (the default),
    // "cancel", "fail", or "silent" for no report at all. Tests set it in the module's `answers`, under the function's name.
    std::string outcome() const { return module.answers[function].text("ok"); }
    // Dispatches the event in a later frame. Does nothing if the outcome is "silent".
    void report(const std::string& event, const Value& data = {}) const;
};

Value facebook(const ModuleCall& call);
Value store(const ModuleCall& call);
Value gameServices(const ModuleCall& call);
// Acts like a player in the simulated web view, which has just opened this address. Follows redirects. On a page with links,
// chooses the link "ok". Tests can set another link in the view's `answers`, under the name of the page, such as "authorize":
// "cancel", or "silent" to choose no link.
void visit(World& world, rt::scripted::WebView& view, const std::string& url);

// Makes all simulated device modules available to the game. The world must not be destroyed while the game may still call a
// module.
void connect(World& world, rt::scripted::Set& devices);
// Opens a Facebook session on this device, as if the player had logged in during an earlier run of the game.
void openFacebookSession(World& world);

} // namespace world
