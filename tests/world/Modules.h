#pragma once

#include "runtime/device/Scripted.h"
#include "world/World.h"

namespace world {

// A call from the game to a simulated device module, such as the store.
struct ModuleCall {
    World& world;
    rt::scripted::Module& module;
    std::string function;
    Value arguments; // a list

    // Returns "ok", "cancel", "fail", or "silent" for no report. Tests choose the result with `module.answers.set(function,
    // result)`.
    std::string outcome() const { return module.answers[function].text("ok"); }
    // Sends the event to the game after a short delay. Does nothing if `outcome()` is "silent".
    void report(const std::string& event, const Value& data = {}) const;
};

Value facebook(const ModuleCall& call);
Value store(const ModuleCall& call);
Value gameServices(const ModuleCall& call);
// Opens this address and follows the link "ok". To choose another link: `view.answers.set("authorize", "cancel")`.
void visit(World& world, rt::scripted::WebView& view, const std::string& url);

// Makes the simulated device modules available to the game. `world` must outlive the game.
void connect(World& world, rt::scripted::Set& devices);
// Opens a Facebook session, as if from an earlier run of the game.
void openFacebookSession(World& world);

} // namespace world
