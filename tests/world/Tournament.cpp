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
    int lastPlace, count;          // the prize is for all places after the previous prize's `lastPlace`, up to this one
    const char* booster = nullptr; // id of the booster; null: the prize is gold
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
    const Value setByTest = world.serverData("tournament");
    for (const auto& [name, value] : setByTest.members()) all.set(name, value);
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
    Value data = call.account["miner"];
    if (data["next_games"].longInteger() <= World::now()) {
        data.set("free_games", freeGamesPerDay);
        data.set("next_games", World::now() + day);
    }
    return data;
}

// Returns the player (called "{me}") and the other players of the tournament, the best one first.
Value topList(CommandCall& call) {
    Value list = Value::list(
        {Value::record({{"id", call.id}, {"name", "{me}"}, {"stars", playerTournamentData(call)["stars"].integer()}})});
    const auto addOtherPlayer = [&list](const std::string& id, const char* name) {
        const int stars = 200 + int(list.size()) * 3730 % 14000; // different for each player, and the same in each call
        list.push(Value::record({{"id", id}, {"name", name}, {"stars", stars}}));
    };
    if (call.network == "no") {
        for (const char* name : inventedPlayerNames) addOtherPlayer("", name);
    } else {
        const Value player = person(call.world, call.network, call.id);
        for (const std::string& id : friendIds(player, call.world, call.network, PersonKind::Player)) addOtherPlayer(id, "");
    }
    std::ranges::stable_sort(list.items(), std::greater(), [](const Value& entry) { return entry["stars"].integer(); });
    int place = 1;
    for (Value& entry : list.items()) entry.set("place", place++);
    return list;
}

Value lobbyData(CommandCall& call) {
    const Value data = playerTournamentData(call);
    const Value statistic = Value::record({{"end_time", data["round_ends"].longInteger() - World::now()},
                                           {"free_games_time", data["next_games"].longInteger() - World::now()},
                                           {"stars", data["stars"].integer()},
                                           {"free_games", data["free_games"]}});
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
    const Value list = topList(call); // always contains the player, under the name "{me}"
    const Value player = *std::ranges::find(list.items(), "{me}", [](const Value& entry) { return entry["name"].text(); });
    const auto prize = std::ranges::lower_bound(prizes, player["place"].integer(), {}, &Prize::lastPlace);
    if (player["stars"].integer() == 0 || prize == std::end(prizes)) return {};
    if (prize->booster)
        addAmount(getOrCreateItem(call.account, std::atoi(prize->booster)), "count", prize->count);
    else
        addAmount(call.account["user"], "coins", prize->count);
    call.addToAnswer({"user", "user_boosters"});
    return Value::record({{"place", player["place"]},
                          {"count", prize->count},
                          {"type", prize->booster ? "booster" : "coins"},
                          {"id", prize->booster ? prize->booster : ""}});
}

void openLobby(CommandCall& call) {
    Value data = playerTournamentData(call); // not a copy: changes to `data` also change the player's account
    Value reward;
    const bool hasRoundEnded = data["round_ends"].longInteger() <= World::now();
    if (hasRoundEnded) {
        reward = deliverPrize(call);
        data.set("stars", 0);
        data.set("round_ends", World::now() + roundLength);
    }
    addTopListToAnswer(call);
    if (reward.exists()) call.answer["miner_data"].set("reward", reward);
}

// `priceName` is the name of the price in tournamentConfig(). Returns false if the player cannot pay.
bool pay(CommandCall& call, const char* priceName) {
    const int price = tournamentConfig(call.world)[std::string_view(priceName)].integer();
    const bool canPay = !call.isRefused() && call.account["user"]["coins"].integer() >= price;
    if (canPay)
        addAmount(call.account["user"], "coins", -price);
    else
        call.answer.set("error", Value::record({{"error_message", "Not enough gold."}}));
    call.addToAnswer({"user"});
    return canPay;
}

void startGame(CommandCall& call) {
    Value data = playerTournamentData(call);
    if (data["free_games"].integer() > 0)
        addAmount(data, "free_games", -1);
    else if (!pay(call, "cost_game"))
        return;
    data.set("playing", true);
}

void endGame(CommandCall& call) {
    Value data = playerTournamentData(call);
    if (data["playing"].boolean()) addAmount(data, "stars", call["stars"].integer());
    data.set("playing", false);
    addTopListToAnswer(call);
}

const Commands commands{{"top_miner_game", openLobby},
                        {"start_miner_game", startGame},
                        {"end_miner_game", endGame},
                        {"buy_miner_help", [](CommandCall& call) { pay(call, "cost_help"); }},
                        {"miner_up", [](CommandCall& call) { call.answer.set("miner_up", lobbyData(call)); }}};

} // namespace
} // namespace world
