#pragma once

#include "runtime/device/Scripted.h"
#include "world/World.h"

namespace world {

// A call to a scripted device module that acts like the real one. Its data is part of the world's state, so it survives a
// restart of the game.
struct ModuleCall {
    World& world;
    rt::scripted::Module& module;
    std::string function;
    Value arguments; // a list

    // The result of a function that reports later. Tests set it in the module's `answers` under the function's name: "ok" (the
    // default), "cancel", "fail" or "silent".
    std::string outcome() const { return module.answers[function].text("ok"); }
    // dispatches the event in a later frame, unless the outcome is "silent"
    void report(const std::string& event, const Value& data = {}) const;
};

Value facebook(const ModuleCall& call);
Value store(const ModuleCall& call);
Value gameServices(const ModuleCall& call);
// Called when the scripted web view opens an address. Follows the world's redirects. On a page, it follows the link that the
// view's `answers` name for this page ("authorize", "share"): "ok" (the default), "cancel", or "silent" for no link.
void visit(World& world, rt::scripted::WebView& view, const std::string& url);

// Makes the modules available and answers their calls. The world must live as long as they are called.
void connect(World& world, rt::scripted::Set& devices);
void openFacebookSession(World& world); // restores the session that a login in an earlier run would have left

} // namespace world
