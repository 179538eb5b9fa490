#include "world/Shop.h"

#include "Project.h"
#include "world/GameServer.h"

#include <algorithm>
#include <fstream>
#include <sstream>

// Simulates the commands that change the player's gold, boosters and other items. Prices come from the game's catalogue or from a
// sale in `world.serverData("stock")`.
namespace world {
namespace {

enum Item {
    FiveMoves = 1,
    Pick,
    Locust,
    PlusOne,
    Cat,
    Lives = 100,
    AmuletOfLife = 101,
    Location = 102,
    MoreTime = 105,
    Vip = 110
};
constexpr int livesWithAmulet = 8, hour = 3600;

Value catalogueEntry(const std::string& id) {
    static const Value items =
        parseJson((std::stringstream() << std::ifstream(PROJECT_FOLDER + "/data/boosters.json").rdbuf()).str());
    return items[id];
}

// Returns the price and the amount of this item in a special offer. The value is absent if no offer for the item is running.
Value specialOfferFor(World& world, const Value& id) {
    const Value offers = world.serverData("stock")["actions"];
    for (const Value& offer : offers.items()) {
        if (offer["end_date"].longInteger() <= World::now()) continue;
        const Value items = offer["boosters"];
        for (const Value& item : items.items())
            if (item["id"].text() == id.text()) return item;
    }
    return {};
}

void addSpecialOffersToAnswer(CommandCall& call) {
    if (const Value offers = call.world.serverData("stock")["actions"]; offers.exists()) call.answer.set("stock", offers);
}

void refusePurchase(CommandCall& call) { call.answer.set("buy_status", "no_money"); }

// Takes the price from the player's gold. Returns false if the player has too little gold or a test refuses the purchase.
bool pay(CommandCall& call, int price) {
    if (call.isRefused() || call.account["user"]["coins"].integer() < price) {
        refusePurchase(call);
        return false;
    }
    addAmount(call.account["user"], "coins", -price);
    call.answer.set("buy_status", "ok");
    call.addToAnswer({"user", "user_boosters"});
    return true;
}

// Adds a bought item to the account. `validity` is the number of seconds until the item expires, or 0 if it never expires.
void deliverItem(const Value& account, int id, int count, std::int64_t validity) {
    Value user = account["user"];
    if (id == AmuletOfLife) user.set("max_life", livesWithAmulet);
    if (id == Lives || id == AmuletOfLife) addLives(account, livesWithAmulet); // refills all lives; nobody can have more
    if (id == Location) addAmount(user, "level", 1);                           // opens the next level
    const bool isUsedAtOnce = id == Lives || id == Location || id == FiveMoves || id == MoreTime;
    if (isUsedAtOnce) return;
    Value entry = getOrCreateItem(account, id);
    const bool expires = validity != 0 && id != AmuletOfLife; // the amulet of life is valid for 3,000 years
    if (!expires) return addAmount(entry, "count", count);
    entry.set("count", 1);
    entry.set("buyTime", World::now());
    entry.set("days", validity); // in spite of its name, `days` contains the seconds that are left
    entry.set("expiresDefault", validity);
}

struct Terms {
    int price, count;
};

// Returns the terms for an item that the player buys. `usual`: the terms without a sale or a special offer.
Terms currentTerms(const CommandCall& call, const Terms& usual) {
    Terms terms = usual;
    const Value sales = call.world.serverData("stock")["booster"];
    const Value saleId = call["stock_id"]; // absent: the player does not buy the item in a sale
    for (const Value& sale : sales.items())
        if (saleId.exists() && sale["id_"] == saleId) terms.price = sale["new_price"].integer();
    // A special offer is more important than a sale. It can change the price, the number of items, or both.
    const Value offer = specialOfferFor(call.world, call["booster_id"]);
    if (!offer.exists()) return terms;
    const int countWithoutDiscount = offer["count"].integer(terms.count);
    return {.price = offer["discount_price"].integer(terms.price),
            .count = offer["discount_count"].integer(countWithoutDiscount)};
}

void buyBooster(CommandCall& call) {
    Value user = call.account["user"];
    const Value item = catalogueEntry(call["booster_id"].text());
    if (!item.exists()) return refusePurchase(call);
    // New players can buy their first VIP subscription at special terms (`first_buy`): the price and the duration are different.
    const bool hasBoughtVip = user["first_vip"].integer() != 0;
    const bool isNewPlayer = user["first_vip_duration"].integer() > 0; // seconds until the special terms end
    const bool isFirstVip = item.has("first_buy") && !hasBoughtVip && isNewPlayer;
    const Value priceAndDuration = isFirstVip ? item["first_buy"] : item;
    const Terms terms = currentTerms(call, {.price = priceAndDuration["price"].integer(), .count = item["count"].integer()});
    if (!pay(call, terms.price)) return;
    deliverItem(call.account, call["booster_id"].integer(), terms.count, priceAndDuration["expires"].longInteger());
    if (!isFirstVip) return;
    user.set("first_vip", 1);                               // the player cannot get the special terms again
    getOrCreateItem(call.account, Vip).set("first_vip", 1); // tells the game that this subscription has the special duration
}

void buyLevelBooster(CommandCall& call) {
    const Value price = catalogueEntry(call["booster_id"].text())["price_level"];
    if (!price.exists()) return refusePurchase(call);
    if (pay(call, price.integer())) deliverItem(call.account, call["booster_id"].integer(), 1, 0);
}

void addCoins(CommandCall& call) {
    if (call.isRefused()) return;
    const int gold = call.account["user"]["coins"].integer();
    addAmount(call.account["user"], "coins", std::max(call["coins"].integer(), -gold)); // the player cannot have less than 0
    call.answer.set("ok", "ok");
    call.addToAnswer({"user"});
}

void useBooster(CommandCall& call) {
    if (const Value item = getOrCreateItem(call.account, call["booster_id"].integer()); item["count"].integer() > 0)
        addAmount(item, "count", -1);
    call.addToAnswer({"user_boosters"});
}

void openLocation(CommandCall& call) {
    addAmount(call.account["user"], "level", 1);
    call.addToAnswer({"user"});
}

// Remembers that the player has asked friends for help on this level. If the player asks again on the same level, nothing
// changes.
void recordHelpRequest(CommandCall& call) {
    if (!call.account.has("v_help")) call.account.set("v_help", Value::list());
    if (call.account["v_help"].indexOf(call["level"]) >= 0) return;
    call.account["v_help"].push(call["level"]);
    call.addToAnswer({"v_help"});
}

// Gives the player the gold of a reward link. The link's code begins with the amount of gold. The signature is the code's MD5
// hash.
void redeemRewardLink(CommandCall& call) {
    const std::string code = call["link_reward"].text();
    if (call["sig_reward"].text() != md5(code)) return;
    if (call.account["last_reward"].text() == code) return call.answer.set("notify_received_award_recently", true);
    call.account.set("last_reward", code);
    const int gold = std::atoi(code.c_str());
    addAmount(call.account["user"], "coins", gold);
    call.answer.set("notify_reward", Value::list({Value::record({{"type", "coins"}, {"count", gold}})}));
    call.addToAnswer({"user"});
}

const Commands commands{
    {"buy_booster", buyBooster},
    {"buy_level_booster", buyLevelBooster},
    {"addCoins", addCoins},
    {"update_booster", useBooster},
    {"send_user_booster", [](CommandCall& call) { call.addToAnswer({"user_boosters"}); }},
    {"open_location", openLocation},
    {"v_help", recordHelpRequest},
    {"update_new_year_amulet", [](CommandCall& call) { call.answer.set("new_year_amulet_time", hour - World::now() % hour); }},
    {"check_reward_link", redeemRewardLink},
    {"up", [](CommandCall& call) { call.addPlayerToAnswer(); }},
    {"up", addSpecialOffersToAnswer},
    {"auth", addSpecialOffersToAnswer}};

} // namespace

void giveItem(const Value& account, int item, int count) {
    deliverItem(account, item, count, catalogueEntry(std::to_string(item))["expires"].longInteger());
}

void giveUnlockedBooster(const Value& account, int level) {
    for (const int booster : {Pick, Locust, PlusOne, Cat})
        if (catalogueEntry(std::to_string(booster))["need"].integer() == level) giveItem(account, booster, 1);
}

} // namespace world
