#include "world/GameServer.h"
#include "world/Shop.h"

// Simulates the wheel of fortune. One spin per day is free. The account's member `paid_spins` is the number of unused spins that
// were bought with real money.
//
// Tests can set these members of `world.serverData("wheel")`:
// - `price`: the price of a spin in gold, or 0 if the player cannot pay with gold
// - `next`: the index of the next prize
// - `action`: true if the game may offer the super wheel, which has better prizes
//
// Instead of `true`, `action` can be a record with conditions for the super wheel: `min_level` is the lowest level, and `fails`
// is the number of levels that the player must have lost in a row.
namespace world {
namespace {

struct Prize {
    const char* name;
    int value, weight;
};
using Prizes = std::vector<Prize>;

const Prizes usualPrizes{{"seeds", 10, 24},   {"booster_2", 1, 20}, {"life", 2, 16},       {"booster_3", 1, 10},
                         {"seeds_50", 50, 8}, {"booster_4", 1, 12}, {"seeds_200", 200, 2}, {"booster_5", 1, 8}};
const Prizes specialOfferPrizes{{"seeds_10000", 10000, 1}, {"booster_2", 3, 22},  {"seeds", 100, 20},
                                {"booster_3", 3, 14},      {"booster_115", 1, 3}, {"booster_4", 3, 16},
                                {"seeds_300", 300, 6},     {"booster_5", 3, 12},  {"life", 5, 6}};
constexpr int usualPrice = 25, day = 86400;

Value prizeList(const Prizes& prizes) {
    Value list = Value::list();
    for (const Prize& prize : prizes) list.push(Value::record({{"name", prize.name}, {"value", prize.value}}));
    return list;
}

bool hasFreeSpin(const CommandCall& call) { return World::now() >= call.account["last_turn"].longInteger() + day; }
int priceOf(const CommandCall& call) { return call.world.serverData("wheel")["price"].integer(usualPrice); }
bool hasSpecialOffer(const CommandCall& call) {
    const Value action = call.world.serverData("wheel")["action"];
    return action.isRecord() || action.boolean();
}

void addWheelToAnswer(CommandCall& call) {
    Value wheel =
        Value::record({{"prizes", prizeList(usualPrizes)}, {"free_tries", int(hasFreeSpin(call))}, {"price", priceOf(call)}});
    if (hasSpecialOffer(call)) {
        Value action = call.world.serverData("wheel")["action"].copy();
        action.set("prizes", prizeList(specialOfferPrizes));
        wheel.set("action", action);
    }
    call.answer.set("wheel_prizes", wheel);
}

// Returns the index of the next prize. A test can choose this prize. Otherwise, the prize depends on the player's id and the
// number of the spin.
int drawPrize(CommandCall& call, Prizes prizes) {
    Value state = call.world.serverData("wheel");
    addAmount(state, "spins", 1);
    if (const Value next = state["next"]; state.remove("next")) return next.integer() % int(prizes.size());
    const Value user = call.account["user"];
    const int room = user["max_life"].integer() - user["life"].integer();
    int total = 0, index = 0;
    for (Prize& prize : prizes) {
        // The prize must not contain more lives than the account can hold.
        if (prize.name == std::string_view("life") && prize.value > room) prize.weight = 0;
        total += prize.weight;
    }
    int lot = std::stoi(md5(call.id + state["spins"].text()).substr(0, 6), nullptr, 16) % total;
    while ((lot -= prizes[std::size_t(index)].weight) >= 0) ++index;
    return index;
}

void givePrize(const Value& account, const Prize& prize) {
    const std::string name = prize.name;
    if (name.starts_with("seeds")) return addAmount(account["user"], "coins", prize.value);
    if (name == "life") return addLives(account, prize.value);
    giveItem(account, std::stoi(name.substr(name.find('_') + 1)), prize.value);
}

bool pay(CommandCall& call, const std::string& action) {
    if (action == "buy") {
        const bool can = priceOf(call) > 0 && call.account["user"]["coins"].integer() >= priceOf(call);
        if (can) addAmount(call.account["user"], "coins", -priceOf(call));
        return can;
    }
    if (action == "roll" && hasFreeSpin(call)) return call.account.set("last_turn", World::now()), true;
    if (call.account["paid_spins"].integer() < 1) return false;
    addAmount(call.account, "paid_spins", -1);
    return true;
}

// Spins the wheel and gives the player the prize. A player who cannot pay for the spin gets no prize.
void spinWheel(CommandCall& call) {
    const std::string action = parseJson(call["w_data"].text())["action"].text();
    const bool spins = action == "roll" || action == "buy" || (action == "roll_action" && hasSpecialOffer(call));
    Value prize;
    if (spins && pay(call, action)) {
        const Prizes& prizes = action == "roll_action" ? specialOfferPrizes : usualPrizes;
        prize = drawPrize(call, prizes);
        givePrize(call.account, prizes[std::size_t(prize.integer())]);
    }
    addWheelToAnswer(call);
    if (!prize.exists()) return;
    call.answer["wheel_prizes"].set("prize", prize);
    call.addToAnswer({"user", "user_boosters"});
}

const Commands commands{{"wheelData", addWheelToAnswer}, {"wheel", spinWheel}};

} // namespace
} // namespace world
