#include "runtime/net/Http.h"
#include "world/Modules.h"
#include "world/People.h"

// Simulates the device's Facebook module. The record `world.serverData("facebook")` contains `session`, which is the id of the
// logged-in player, and the `permissions` that this player has granted.
namespace world {
namespace {

Value errorData(const char* why) { return Value::record({{"error", why}}); }

// Returns the id of the player who is logged in to Facebook; empty: nobody. The session ends when a test calls `addPlayer` for
// another Facebook player.
std::string loggedInPlayerId(World& world) {
    const Value session = world.serverData("facebook")["session"];
    const bool isValid = session.exists() && session.text() == idOfNextPlayerToLogIn(world, "fbm");
    return isValid ? session.text() : "";
}
bool isLoggedIn(World& world) { return !loggedInPlayerId(world).empty(); }

void grantPermissions(World& world, const std::string& list) {
    for (const std::string& name : split(list)) world.serverData("facebook")["permissions"].set(name, true);
}

void openSession(World& world, const std::string& permissions) {
    world.serverData("facebook").set("session", idOfNextPlayerToLogIn(world, "fbm"));
    world.serverData("facebook").set("permissions", Value::record());
    grantPermissions(world, permissions);
}

void login(const ModuleCall& call) {
    if (call.outcome() == "cancel") return call.report("login_canceled", errorData("The player has closed the login."));
    if (call.outcome() != "ok") return call.report("login_failed", errorData("The login has failed."));
    openSession(call.world, call.arguments[0].text());
    call.report("logged_in");
}

void logOut(const ModuleCall& call) {
    const bool wasLoggedIn = call.world.serverData("facebook").remove("session");
    if (wasLoggedIn) call.report("logged_out");
}

void changePermissions(const ModuleCall& call) {
    if (call.outcome() != "ok" || !isLoggedIn(call.world)) return call.report("permissions_failed", errorData("Not granted."));
    grantPermissions(call.world, call.arguments[0].text());
    call.report("permissions_updated");
}

void showDialog(const ModuleCall& call, const char* dialog, const std::string& recipients) {
    Value to = Value::list();
    // A friend who does not play this game yet has an id such as "invitation-200001". Only the number is the friend's real id.
    for (const std::string& id : split(recipients)) to.push(id.substr(id.rfind('-') + 1));
    if (call.outcome() == "ok" && isLoggedIn(call.world))
        return call.report("dialog_finished", Value::record({{"dialog", dialog}, {"to", to}}));
    const char* const event = call.outcome() == "cancel" ? "dialog_canceled" : "dialog_failed";
    call.report(event, Value::record({{"dialog", dialog}, {"to", Value()}}));
}

// Calls the Graph API with a real HTTP request, which fails if the simulated Facebook server is down or the game is offline.
void sendGraphRequest(const ModuleCall& call) {
    if (call.outcome() == "silent") return; // a test wants this function never to answer
    const std::string path = call.arguments[0].text(), method = call.arguments[1].text();
    const Value parameters = call.arguments[2];
    rt::HttpRequest request{.url = call.world.url("/fb/graph" + path + "?"), .method = method, .neverRetry = true};
    for (const auto& [name, value] : parameters.members()) request.url += name + "=" + urlEncoded(value.text()) + "&";
    const std::string playerId = loggedInPlayerId(call.world);
    request.url += "access_token=" + (playerId.empty() ? "" : "secret-token-" + playerId);
    rt::http().send(std::move(request), &call.module, [&module = call.module, path](const rt::HttpResult& result) {
        if (result.ok)
            return module.dispatch("graph_response", Value::record({{"path", path}, {"data", parseJson(result.body)}}));
        module.dispatch("graph_failed", Value::record({{"path", path}, {"error", result.error}}));
    });
}

} // namespace

void openFacebookSession(World& world) {
    const auto locked = world.lock();
    openSession(world, "public_profile,user_friends,publish_actions");
}

// The first two functions return their result. All others report it to the game later, with an event.
Value handleFacebookCall(const ModuleCall& call) {
    const std::string& function = call.function;
    if (function == "isAuthenticated") return isLoggedIn(call.world);
    if (function == "isPermissionGranted")
        return isLoggedIn(call.world) && call.world.serverData("facebook")["permissions"].has(call.arguments[0].text());
    if (function == "login") login(call);
    if (function == "logout") logOut(call);
    if (function == "requestPermissions" || function == "refreshPermissions") changePermissions(call);
    if (function == "graphRequest") sendGraphRequest(call);
    if (function == "showFeedDialog") showDialog(call, "feed", {});
    if (function == "showRequestDialog") showDialog(call, "request", call.arguments[4].text()); // argument 4: the recipients
    return {};
}

} // namespace world
