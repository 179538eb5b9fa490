#include "world/GameServer.h"
#include "world/Shop.h"

#include <algorithm>

// Simulates the commands that start and end levels, report the friends' results, and help players who are stuck on a level.
//
// An account has the member `jammed` while the player is stuck. After a friend has helped, the account has the member
// `helped_by` until the player accepts the help.
namespace world {
namespace {

constexpr int vipSubscription = 110, frozenHeart = 112;
constexpr int failuresUntilStuck = 5;

Value resultOf(const Value& account, int level) {
    const Value levels = account["levels"];
    const auto found =
        std::ranges::find_if(levels.items(), [&](const Value& each) { return each["level_id"].integer() == level; });
    return found == levels.items().end() ? Value() : *found;
}

// Returns a record whose member `top` lists the results on this level, the best one first. If nobody has passed the level, `top`
// is false.
Value topResults(const CommandCall& call, int level) {
    std::vector<Value> accounts = call.friendAccounts();
    accounts.push_back(call.account);
    Value top = Value::list();
    for (const Value& account : accounts)
        if (const Value result = resultOf(account, level); result.exists())
            top.push(Value::record({{"user_id", account["user"]["user_id"]}, {"score", result["score"]}}));
    std::ranges::stable_sort(top.items(), std::greater(), [](const Value& entry) { return entry["score"].integer(); });
    return Value::record({{"id", level}, {"top", top.empty() ? Value(false) : top}});
}

bool paysWithLives(const CommandCall& call) {
    const Value items = call.account["user_boosters"];
    return std::ranges::none_of(items.items(), [](const Value& item) {
        const int id = item["booster_id"].integer();
        return (id == vipSubscription || id == frozenHeart) && item["count"].integer() > 0;
    });
}

void levelTop(CommandCall& call) { call.answer.set("new_game", topResults(call, call["level"].integer())); }

void newGame(CommandCall& call) {
    if (paysWithLives(call)) addLives(call.account, -1);
    for (const std::string& id : split(call["amulets"].text()))
        if (const Value item = getOrCreateItem(call.account, std::atoi(id.c_str())); item["count"].integer() > 0)
            addAmount(item, "count", -1);
    call.addToAnswer({"user", "user_boosters"});
}

void recordWin(CommandCall& call, int level, int score) {
    if (paysWithLives(call)) addLives(call.account, 1);
    if (Value best = resultOf(call.account, level); best.exists())
        best.set("score", std::max(score, best["score"].integer()));
    else
        call.account["levels"].push(Value::record({{"level_id", level}, {"score", score}}));
    if (level != call.account["user"]["level"].integer()) return;
    if (level < highestLevel()) {
        call.account["user"].set("level", level + 1);
        giveUnlockedBooster(call.account, level + 1);
    }
    for (const char* past : {"failures", "jammed", "helped_by"}) call.account.remove(past);
}

void endGame(CommandCall& call) {
    const int level = call["level"].integer();
    if (call["success"].integer() == 0) {
        recordWin(call, level, call["score"].integer());
    } else if (level == call.account["user"]["level"].integer()) {
        addAmount(call.account, "failures", 1);
        if (call.account["failures"].integer() == failuresUntilStuck) call.account.set("jammed", true);
    }
    call.addPlayerToAnswer();
    call.answer.set("curr_top", topResults(call, level));
    call.answer.set("next_top", topResults(call, level + 1));
}

void addStuckFriendsToAnswer(CommandCall& call) {
    Value stuck = Value::list();
    for (const Value& account : call.friendAccounts())
        if (account["jammed"].boolean())
            stuck.push(Value::record({{"user_id", account["user"]["user_id"]}, {"level", account["user"]["level"]}}));
    call.answer.set("friends_jammed", stuck);
    if (call.account.has("helped_by")) call.answer.set("help_jammed_level", call.account["helped_by"]);
}

void jammedLevel(CommandCall& call) {
    const Value data = parseJson(call["j_data"].text());
    if (data["action"].text() == "accept") {
        call.account.remove("helped_by");
        return;
    }
    const std::string id = data["user_id"].text();
    Value his = call.accountOf(id);
    const bool needed = his.remove("jammed");
    if (needed) his.set("helped_by", call.id);
    call.answer.set("jammed_status", Response::withJson(Value::record({{needed ? "ok" : "error_help_jammed_level", id}})).body);
}

const Commands commands{{"level_top", levelTop},      {"new_game", newGame},
                        {"end_game", endGame},        {"auth", addStuckFriendsToAnswer},
                        {"jammedlevel", jammedLevel}, {"load_jammed_friends", addStuckFriendsToAnswer}};

} // namespace
} // namespace world
