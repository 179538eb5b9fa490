#include "world/GameServer.h"

#include <algorithm>

// Simulates the command "auth", which logs the player in. The response contains the player's account, the time and the friends'
// progress.
namespace world {
namespace {

constexpr int day = 86400;
constexpr int vipSubscription = 110;

Value progressOf(const Value& account) {
    const Value levels = account["levels"];
    std::int64_t total = 0;
    for (const Value& level : levels.items()) total += level["score"].integer();
    return Value::record({{"user_id", account["user"]["user_id"]},
                          {"level", account["user"]["level"]},
                          {"total_score", total},
                          {"last_level_score", levels.empty() ? -1 : levels.items().back()["score"].integer()},
                          {"last_days_visit", (World::now() - account["last_visit"].longInteger()) / day},
                          {"paying", account["paying"].integer()}});
}

bool isVip(const Value& account) {
    const Value items = account["user_boosters"];
    return std::ranges::any_of(items.items(), [](const Value& item) {
        return item["booster_id"].integer() == vipSubscription && item["count"].integer() > 0;
    });
}

void auth(CommandCall& call) {
    Value progress = Value::list(), vips = Value::list();
    for (const Value& account : call.friendAccounts()) {
        progress.push(progressOf(account));
        if (isVip(account)) vips.push(Value::record({{"user_id", account["user"]["user_id"]}}));
    }
    call.addPlayerToAnswer();
    call.answer.set("timestamp", World::now());
    call.answer.set("instance", 1);
    call.answer.set("friends_level", progress);
    call.answer.set("vip_friends", vips);
}

const Commands commands{{"auth", auth}};

} // namespace
} // namespace world
