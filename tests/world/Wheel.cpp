#include "world/GameServer.h"
#include "world/Shop.h"

#include <optional>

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
    const char* name;  // "seeds" (gold), "life", or "booster_" with the booster's id
    int value, weight; // `value`: the amount; `weight`: how likely this prize is, compared with the others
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
    const Value chosenIndex = state["next"];
    const bool isChosenByTest = state.remove("next");
    if (isChosenByTest) return chosenIndex.integer() % int(prizes.size());
    const Value user = call.account["user"];
    const int missingLives = user["max_life"].integer() - user["life"].integer();
    int totalWeight = 0;
    for (Prize& prize : prizes) {
        // The prize must not contain more lives than the account can hold.
        if (prize.name == std::string_view("life") && prize.value > missingLives) prize.weight = 0;
        totalWeight += prize.weight;
    }
    // Draw a number below `totalWeight`. Each prize owns as many of these numbers as its weight says.
    constexpr int hexadecimal = 16;
    int number = std::stoi(md5(call.id + state["spins"].text()).substr(0, 6), nullptr, hexadecimal) % totalWeight;
    std::size_t index = 0;
    for (; number >= prizes[index].weight; ++index) number -= prizes[index].weight;
    return int(index);
}

void givePrize(const Value& account, const Prize& prize) {
    const std::string name = prize.name;
    if (name.starts_with("seeds")) return addAmount(account["user"], "coins", prize.value);
    if (name == "life") return addLives(account, prize.value);
    giveItem(account, std::stoi(name.substr(name.find('_') + 1)), prize.value);
}

// Takes the price of a spin from the account: gold for the action "buy", otherwise the free spin of the day or a paid spin.
// Returns false if the player cannot pay.
bool pay(CommandCall& call, const std::string& action) {
    if (action == "buy") {
        const int price = priceOf(call);
        const bool canPay = price > 0 && call.account["user"]["coins"].integer() >= price;
        if (canPay) addAmount(call.account["user"], "coins", -price);
        return canPay;
    }
    if (action == "roll" && hasFreeSpin(call)) {
        call.account.set("last_turn", World::now());
        return true;
    }
    if (call.account["paid_spins"].integer() < 1) return false;
    addAmount(call.account, "paid_spins", -1);
    return true;
}

// Spins the wheel and gives the player the prize. A player who cannot pay for the spin gets no prize.
void spinWheel(CommandCall& call) {
    const std::string action = parseJson(call["w_data"].text())["action"].text();
    const bool isSuperWheel = action == "roll_action";
    const bool canSpin = action == "roll" || action == "buy" || (isSuperWheel && hasSpecialOffer(call));
    std::optional<int> prizeIndex;
    if (canSpin && pay(call, action)) {
        const Prizes& prizes = isSuperWheel ? specialOfferPrizes : usualPrizes;
        prizeIndex = drawPrize(call, prizes);
        givePrize(call.account, prizes[std::size_t(*prizeIndex)]);
    }
    addWheelToAnswer(call);
    if (!prizeIndex) return;
    call.answer["wheel_prizes"].set("prize", *prizeIndex);
    call.addToAnswer({"user", "user_boosters"});
}

const Commands commands{{"wheelData", addWheelToAnswer}, {"wheel", spinWheel}};

} // namespace
} // namespace world
