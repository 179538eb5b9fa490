#pragma once

#include "runtime/device/Scripted.h"
#include "world/World.h"

namespace world {

// A call from the game to a simulated module of the device, such as the app store.
struct ModuleCall {
    World& world;
    rt::scripted::NativeModule& module;
    std::string function;
    Value arguments; // a list

    // Returns the result that the called module function must report to the game: "ok", "cancel", "fail", or "silent" for no
    // report. Tests choose this result with `module.presetResults.set(function, result)`.
    std::string outcome() const { return module.presetResults[function].text("ok"); }
    // Sends the event to the game after a short delay. Does nothing if `outcome()` is "silent".
    void report(const std::string& event, const Value& data = {}) const;
};

Value handleFacebookCall(const ModuleCall& call);
Value handleStoreCall(const ModuleCall& call);
Value handleGameServicesCall(const ModuleCall& call);
// Called when the simulated web view has opened this address. Follows redirects. If the page has a link "ok", clicks this link.
// To click the link "cancel" on the page "authorize" instead, a test can call `view.playerAnswers.set("authorize", "cancel")`.
void handleOpenedPage(World& world, rt::scripted::WebView& view, const std::string& url);

// Makes all simulated device modules available to the game. The world must not be destroyed while the game may still call a
// module.
void connectModules(World& world, rt::scripted::FakeDevice& devices);
// Opens a Facebook session on this device, as if the player had logged in during an earlier run of the game.
void openFacebookSession(World& world);

} // namespace world
