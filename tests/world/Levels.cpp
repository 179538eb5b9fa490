#include "world/GameServer.h"
#include "world/Shop.h"

#include <algorithm>

// Simulates the commands that start and end levels, report the friends' results, and help players who are stuck ("jammed") on a
// level.
//
// An account has the member `jammed` while the player is stuck. When a friend helps, the member `helped_by` replaces `jammed`. It
// contains the friend's id, until the player accepts the help.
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

// Returns true if a lost level costs the player a life. With a VIP subscription or a frozen heart, it does not.
bool canLoseLives(const CommandCall& call) {
    const Value items = call.account["user_boosters"];
    return std::ranges::none_of(items.items(), [](const Value& item) {
        const int id = item["booster_id"].integer();
        return (id == vipSubscription || id == frozenHeart) && item["count"].integer() > 0;
    });
}

void levelTop(CommandCall& call) { call.answer.set("new_game", topResults(call, call["level"].integer())); }

void newGame(CommandCall& call) {
    if (canLoseLives(call)) addLives(call.account, -1); // recordWin() gives the life back
    for (const std::string& id : split(call["amulets"].text()))
        if (const Value item = getOrCreateItem(call.account, std::atoi(id.c_str())); item["count"].integer() > 0)
            addAmount(item, "count", -1);
    call.addToAnswer({"user", "user_boosters"});
}

void recordWin(CommandCall& call, int level, int score) {
    if (canLoseLives(call)) addLives(call.account, 1); // newGame() has taken a life
    if (Value best = resultOf(call.account, level); best.exists())
        best.set("score", std::max(score, best["score"].integer()));
    else
        call.account["levels"].push(Value::record({{"level_id", level}, {"score", score}}));
    const bool isRepeatedLevel = level != call.account["user"]["level"].integer();
    if (isRepeatedLevel) return;
    if (level < highestLevel()) {
        call.account["user"].set("level", level + 1);
        giveUnlockedBooster(call.account, level + 1);
    }
    // The player is no longer stuck.
    for (const char* member : {"failures", "jammed", "helped_by"}) call.account.remove(member);
}

void endGame(CommandCall& call) {
    const int level = call["level"].integer();
    const bool hasWon = call["success"].integer() == 0; // the parameter contains the game's end code, which is 0 for a win
    if (hasWon) {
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

// The player either accepts the help of a friend, or helps a friend who is stuck.
void jammedLevel(CommandCall& call) {
    const Value data = parseJson(call["j_data"].text());
    if (data["action"].text() == "accept") {
        call.account.remove("helped_by");
        return;
    }
    const std::string friendId = data["user_id"].text();
    Value friendAccount = call.accountOf(friendId);
    const bool wasStuck = friendAccount.remove("jammed");
    if (wasStuck) friendAccount.set("helped_by", call.id);
    // The game expects a JSON text that contains the result and the friend's id, for example {"ok":"100001"}.
    const char* const result = wasStuck ? "ok" : "error_help_jammed_level";
    call.answer.set("jammed_status", Response::withJson(Value::record({{result, friendId}})).body);
}

const Commands commands{{"level_top", levelTop},      {"new_game", newGame},
                        {"end_game", endGame},        {"auth", addStuckFriendsToAnswer},
                        {"jammedlevel", jammedLevel}, {"load_jammed_friends", addStuckFriendsToAnswer}};

} // namespace
} // namespace world
