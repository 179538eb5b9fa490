#include "runtime/data/Json.h"
#include "world/Modules.h"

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

Value removeFromInbox(const ModuleCall& call, const char* event) {
    const std::vector<std::string> ids = split(call.arguments[0].text());
    Value taken = Value::list();
    std::erase_if(inboxOf(call).items(), [&](const Value& request) {
        const bool named = std::ranges::find(ids, request["requestID"].text()) != ids.end();
        if (named) taken.push(request);
        return named;
    });
    call.report(event, write(taken));
    return 1;
}

void updateAmount(const ModuleCall& call, const char* part, bool summed) {
    Value all = getOrCreateData(call, part);
    const std::string id = call.arguments[0].text();
    const int before = all[id].integer(), amount = call.arguments[1].integer();
    all.set(id, summed ? before + amount : std::max(before, amount));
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
    if (function == "submitScore") updateAmount(call, "scores", false);
    if (function == "unlockAchievement") updateAmount(call, "achievements", true);
    if (function == "eventsSubmit") updateAmount(call, "events", true);
    return {};
}

} // namespace world
