#include "world/GameServer.h"

#include <algorithm>

// Simulates the tournament of the mini-game. Logged-in players compete with friends, and guests with invented players. The
// function tournamentConfig() lists the settings of the tournament. A test can change them in `world.serverData("tournament")`.
namespace world {
namespace {

constexpr int day = 86400, roundLength = 3 * day, freeGamesPerDay = 5;
constexpr const char* inventedPlayerNames[] = {"Clover", "Basil",  "Укроп",  "Poppy",  "Sorrel",
                                               "Fennel", "Myrtle", "Radish", "Juniper"};

struct Prize {
    int lastPlace, count;
    const char* booster = nullptr; // null: the prize is gold
};
constexpr Prize prizes[] = {{1, 500},    {2, 400},     {3, 300},     {4, 200},     {5, 100},     {7, 3, "5"},  {8, 3, "3"},
                            {9, 3, "4"}, {10, 3, "2"}, {30, 1, "5"}, {50, 1, "3"}, {75, 1, "4"}, {100, 1, "2"}};

Value tournamentConfig(World& world) {
    Value all = Value::record({{"enabled", 1},
                               {"easy_stars", 2600},
                               {"medium_stars", 3100},
                               {"hard_stars", 3800},
                               {"cost_help", 9},
                               {"cost_game", 19}});
    for (const Value own = world.serverData("tournament"); const auto& [name, value] : own.members()) all.set(name, value);
    return all;
}

// Returns the account's data about the tournament. The record has these members:
// - `stars`: number of stars that the player has won in this round
// - `free_games`: number of free games that are left today
// - `next_games`: the time when the player gets new free games
// - `round_ends`: the time when the current round of the tournament ends
// - `playing`: true while the player plays the mini-game
Value playerTournamentData(CommandCall& call) {
    if (!call.account.has("miner")) call.account.set("miner", Value::record({{"round_ends", World::now() + roundLength}}));
    Value his = call.account["miner"];
    if (his["next_games"].longInteger() <= World::now()) {
        his.set("free_games", freeGamesPerDay);
        his.set("next_games", World::now() + day);
    }
    return his;
}

Value topList(CommandCall& call) {
    Value list = Value::list(
        {Value::record({{"id", call.id}, {"name", "{me}"}, {"stars", playerTournamentData(call)["stars"].integer()}})});
    const auto enter = [&list](const std::string& id, const char* name) {
        const int number = int(list.size());
        list.push(Value::record({{"id", id}, {"name", name}, {"stars", 200 + number * 3730 % 14000}}));
    };
    if (call.network == "no")
        for (const char* name : inventedPlayerNames) enter("", name);
    else
        for (const std::string& id : friendIds(person(call.world, call.network, call.id), call.world, call.network, true))
            enter(id, "");
    std::ranges::stable_sort(list.items(), std::greater(), [](const Value& entry) { return entry["stars"].integer(); });
    for (int place = 0; Value & entry : list.items()) entry.set("place", ++place);
    return list;
}

Value lobbyData(CommandCall& call) {
    const Value his = playerTournamentData(call);
    const Value statistic = Value::record({{"end_time", his["round_ends"].longInteger() - World::now()},
                                           {"free_games_time", his["next_games"].longInteger() - World::now()},
                                           {"stars", his["stars"].integer()},
                                           {"free_games", his["free_games"]}});
    return Value::record({{"statistic", statistic}, {"config", tournamentConfig(call.world)}});
}

void addTopListToAnswer(CommandCall& call) {
    Value data = lobbyData(call);
    data.set(call.network == "no" ? "names" : "top", topList(call));
    call.answer.set("miner_data", data);
}

// Gives the player the prize for their place and returns a record that describes the prize. Returns an absent value if there is
// no prize.
Value deliverPrize(CommandCall& call) {
    const Value list = topList(call);
    const Value own = *std::ranges::find(list.items(), "{me}", [](const Value& entry) { return entry["name"].text(); });
    const auto prize = std::ranges::lower_bound(prizes, own["place"].integer(), {}, &Prize::lastPlace);
    if (own["stars"].integer() == 0 || prize == std::end(prizes)) return {};
    if (prize->booster)
        addAmount(getOrCreateItem(call.account, std::atoi(prize->booster)), "count", prize->count);
    else
        addAmount(call.account["user"], "coins", prize->count);
    call.addToAnswer({"user", "user_boosters"});
    return Value::record({{"place", own["place"]},
                          {"count", prize->count},
                          {"type", prize->booster ? "booster" : "coins"},
                          {"id", prize->booster ? prize->booster : ""}});
}

void openLobby(CommandCall& call) {
    Value his = playerTournamentData(call), reward;
    if (his["round_ends"].longInteger() <= World::now()) {
        reward = deliverPrize(call);
        his.set("stars", 0);
        his.set("round_ends", World::now() + roundLength);
    }
    addTopListToAnswer(call);
    if (reward.exists()) call.answer["miner_data"].set("reward", reward);
}

bool pay(CommandCall& call, const char* what) {
    const int price = tournamentConfig(call.world)[std::string_view(what)].integer();
    const bool pays = !call.isRefused() && call.account["user"]["coins"].integer() >= price;
    if (pays)
        addAmount(call.account["user"], "coins", -price);
    else
        call.answer.set("error", Value::record({{"error_message", "Not enough gold."}}));
    call.addToAnswer({"user"});
    return pays;
}

void startGame(CommandCall& call) {
    Value his = playerTournamentData(call);
    if (his["free_games"].integer() > 0)
        addAmount(his, "free_games", -1);
    else if (!pay(call, "cost_game"))
        return;
    his.set("playing", true);
}

void endGame(CommandCall& call) {
    Value his = playerTournamentData(call);
    if (his["playing"].boolean()) addAmount(his, "stars", call["stars"].integer());
    his.set("playing", false);
    addTopListToAnswer(call);
}

const Commands commands{{"top_miner_game", openLobby},
                        {"start_miner_game", startGame},
                        {"end_miner_game", endGame},
                        {"buy_miner_help", [](CommandCall& call) { pay(call, "cost_help"); }},
                        {"miner_up", [](CommandCall& call) { call.answer.set("miner_up", lobbyData(call)); }}};

} // namespace
} // namespace world
