#include "runtime/data/Json.h"
#include "world/Modules.h"
#include "world/People.h"

#include <algorithm>

// Simulates the device's game services, which keep leaderboards, achievements and gifts.
//
// Tests can change `world.serverData("game services")`: `player` is the player's id, and `inbox` contains gifts in the form
// {requestID, type}.
namespace world {
namespace {

using rt::json::write;

Value getOrCreateData(const ModuleCall& call, const char* name, Value empty = Value::record()) {
    Value state = call.world.serverData("game services");
    if (!state.has(name)) state.set(name, std::move(empty));
    return state[std::string_view(name)];
}

Value inboxOf(const ModuleCall& call) { return getOrCreateData(call, "inbox", Value::list()); }

Value login(const ModuleCall& call) {
    const bool signedIn = call.outcome() == "ok";
    call.world.serverData("game services").set("signed_in", signedIn);
    call.report(signedIn ? "login_success" : "login_failed", "");
    return 1;
}

// Removes the gifts whose ids the game has passed, and reports these gifts with the `event`.
Value removeFromInbox(const ModuleCall& call, const char* event) {
    const std::vector<std::string> ids = split(call.arguments[0].text());
    Value removed = Value::list();
    std::erase_if(inboxOf(call).items(), [&](const Value& gift) {
        const bool mustGo = std::ranges::find(ids, gift["requestID"].text()) != ids.end();
        if (mustGo) removed.push(gift);
        return mustGo;
    });
    call.report(event, write(removed));
    return 1;
}

// The game has passed an id, such as the id of an achievement, and an amount.
void addToTotal(const ModuleCall& call, const char* totals) {
    addAmount(getOrCreateData(call, totals), call.arguments[0].text().c_str(), call.arguments[1].integer());
}
void keepHighestScore(const ModuleCall& call) {
    Value scores = getOrCreateData(call, "scores");
    const std::string leaderboard = call.arguments[0].text();
    scores.set(leaderboard, std::max(scores[leaderboard].integer(), call.arguments[1].integer()));
}

} // namespace

Value handleGameServicesCall(const ModuleCall& call) {
    const std::string& function = call.function;
    Value state = call.world.serverData("game services");
    if (function == "login") return login(call);
    if (function == "logout") return int(state.remove("signed_in"));
    if (function == "isConnected") return state["signed_in"].boolean();
    if (function == "getPlayerId") return state["player"].text("g100000");
    if (function == "getDisplayName") return "Robin";
    if (function == "giftsGetAllRequests") return write(Value::record({{"inbox", inboxOf(call)}, {"outbox", Value::list()}}));
    if (function == "giftsGetInboxRequests" || function == "giftsGetInboxIntentResult") return write(inboxOf(call));
    if (function == "giftsAcceptRequests") return removeFromInbox(call, "requests_applied");
    if (function == "giftsDismissRequests") return removeFromInbox(call, "requests_dismissed");
    if (function == "giftsGetOutboxRequests" || function == "eventsGetAll" || function == "questsGetAll") return "[]";

    if (function == "loadAdvertisingID") call.report("advertising_id_loaded", "00000000-1111-2222-3333-444444444444");
    if (function == "giftsGetAllRequestsFromServer") call.report("requests_loaded", "");
    if (function == "giftsShowInbox") call.report(call.outcome() == "ok" ? "requests_inbox_ok" : "requests_inbox_cancel", "");
    if (function == "eventsGetAllFromServer") call.report("events_loaded", "[]");
    if (function == "questsGetAllFromServer") call.report("quests_loaded", "[]");
    if (function == "submitScore") keepHighestScore(call);
    if (function == "unlockAchievement") addToTotal(call, "achievements");
    if (function == "eventsSubmit") addToTotal(call, "events");
    return {};
}

} // namespace world
