#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "app/Main.h"
#include "base/log/Log.h"
#include "data/Booster.h"
#include "data/ShopListItems.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Time.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "server/KnownServerData.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "shop/BuySeedsPopup.h"
#include "shop/ShopDialogMobile.h"
#include "shop/ShopParts.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

// A purchase for gold, with the price and the number of items to which the player has agreed.
struct Connection::Purchase {
    enum class Place { Shop, Level };
    Purchase(const Booster& item, Place place)
        : id(rt::Value(item.id).integer()), price(priceOf(item, place == Place::Level)),
          count(place == Place::Level ? 1 : item.getCount()),
          amuletDuration(ShopListItems::getInstance().getBoosterTimeById(item.id)),
          isFirstVip(id == ShopListItems::VIP_SUBSCRIPTION && Booster::useFirst() && !item.isVipBeenUsed()) {}

    void applyToSave(rt::Value save) const;
    void startAmulet(const rt::Value& save, rt::Value amulet) const;
    // Returns the members that the server's answer to this purchase must contain. The list is passed to
    // `applyResponseIfComplete`.
    std::vector<const char*> changedMembers() const;

    std::string network = PellSocApi::network();
    int id, price, count;
    int amuletDuration; // seconds
    bool isFirstVip;    // true if the player buys the VIP subscription at the special price for new players
};

namespace {

// Member of the save: the sum of all gold changes that the server has not confirmed yet.
constexpr std::string_view unconfirmedGoldKey = "awaited_gold";

// Key: code of a social network. Value: gold that is reserved for running purchases.
std::map<std::string, std::int64_t> reservedGold;
// Key: code of a social network. Value: the sum of the gold changes that were made since the program was started and that the
// server has not confirmed yet.
std::map<std::string, std::int64_t> unconfirmedGoldSinceGameStart;

void addUnconfirmedGoldToSave(const std::string& network, int amount) {
    rt::Value save = Connection::load(network);
    const double sum = save[unconfirmedGoldKey].number() + amount;
    if (sum == 0)
        save.remove(unconfirmedGoldKey);
    else
        save.set(unconfirmedGoldKey, sum);
    Connection::save(save, network);
}

// Reserves gold for a purchase, so that other purchases cannot spend this gold. Call the returned function to release the gold.
OneTimeCallback reserveGold(const std::string& network, int price) {
    reservedGold[network] += price;
    return OneTimeCallback([network, price] { reservedGold[network] -= price; });
}

// Additional moves and additional time are used at once, so the player never owns these items.
bool isUsedAtOnce(int id) { return std::ranges::count(ShopListItems::IMMEDIATE_USE_LIST, id) > 0; }

// Calls `call` only after the current function has returned, as if a server had answered.
void callLater(std::function<void()> call) { rt::timers().afterMilliseconds(0, rt::permanentOwner(), std::move(call)); }

// Posts the purchase in the social network. If the item is an amulet without a discount, also counts the purchase for the quests.
void reportPurchase(const Booster& item) {
    const rt::Value object = rt::Value::record({{"id", item.id}});
    const bool hasDiscount = item.isAction();
    if (hasDiscount) return PellSocApi::fbAction(FBAction::BUY_A_SALE_ITEM, object);
    const bool isAmulet = item.type() == Booster::TYPE_AMULET;
    if (isAmulet) QuestManager::instance().trackProgress(QuestEvent::BUY_AMULET, 1);
    if (item.id == std::to_string(ShopListItems::VIP_SUBSCRIPTION)) {
        const bool hasNewPlayerPrice = Booster::useFirst(); // for some days, new players get the subscription at a special price
        PellSocApi::fbAction(hasNewPlayerPrice ? FBAction::BUY_A_SALE_ITEM : FBAction::BUY_A_VIP_STATUS, object);
    } else if (isAmulet) {
        PellSocApi::fbAction(FBAction::BUY_AN_AMULET, object);
    }
}

rt::Value purchaseParameters(const Booster& item) {
    rt::Value order = rt::Value::record({{"booster_id", item.id}});
    // The special price for new players takes precedence over a sale.
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return order;
    if (const rt::Value sale = ShopDialogMobile::saleOf(item.id); sale.exists()) order.set("stock_id", sale["id_"]);
    return order;
}

} // namespace

// -- items

void Connection::blockScreenUntilCalled(OwnedCallback<>& done, OwnedCallback<>& failed) {
    LevelLoadingPanel::getInstance().holdSpinner();
    const OneTimeCallback releaseSpinner([] { LevelLoadingPanel::getInstance().releaseSpinner(); });
    for (OwnedCallback<>* const callback : {&done, &failed}) {
        const auto releaseSpinnerAndCall = [releaseSpinner, originalCallback = *callback] {
            releaseSpinner();
            originalCallback();
        };
        // Use the permanent owner, because the spinner must disappear even if the owner of the callback no longer exists.
        *callback = {rt::permanentOwner(), releaseSpinnerAndCall};
    }
}

int Connection::priceOf(const Booster& item, bool inLevel) {
    if (inLevel && item.getLevelPrice() > 0) return item.getLevelPrice();
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return item.firstBuy()->price; // the special price for new players
    return ShopDialogMobile::tryGetStockPriceFor(item.id, item.getPrice());
}

bool Connection::canAfford(int price) { return Main::player.coins() - reservedGold[PellSocApi::network()] >= price; }

bool Connection::buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }
    const Purchase purchase(*booster, Purchase::Place::Shop);
    if (!canAfford(purchase.price)) {
        failed();
        getSeedPackCallback(); // opens the window that sells gold
        return false;
    }
    PellStatistics::trackPayment(purchase.price, 1, Main::player.level(), false, purchase.id);
    blockScreenUntilCalled(callback, failed);
    if (isOnline()) {
        reportPurchase(*booster); // to the social network and the quests
        buyAtServer(COMMAND_BUY_BOOSTER, purchaseParameters(*booster), purchase, callback, failed);
    } else {
        buyLocally(purchase, callback);
    }
    return true;
}

bool Connection::buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }
    const Purchase purchase(*booster, Purchase::Place::Level);
    if (!canAfford(purchase.price)) {
        Log::i("[Connection] buyLevelBooster :: not enough gold for", booster->id);
        getSeedPackCallback(); // opens the window that sells gold
        failed();
        return false;
    }
    blockScreenUntilCalled(callback, failed);
    if (PellSocApi::isNO()) {
        buyLocally(purchase, callback);
        return true;
    }
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);
    checkNetwork([=](bool isReachable) {
        releaseGold(); // `buyAtServer` reserves the gold again
        if (!isReachable) return buyLocally(purchase, callback);
        buyAtServer(COMMAND_BUY_LEVEL_BOOSTER, rt::Value::record({{"booster_id", booster->id}}), purchase, callback, failed);
    });
    return true;
}

// Sends a purchase to the server. There are three results:
// - The server has sold the item: its answer contains the player's new gold and items.
// - The server has refused the purchase: the player keeps the gold.
// - There is no complete answer: the game itself sells the item (`buyWithoutServer`).
void Connection::buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase, OwnedCallback<> callback,
                             OwnedCallback<> failed) {
    const bool isGuest = purchase.network == PellSocApi::NO;
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);
    const OneTimeCallback buyWithoutServer([=] {
        releaseGold();
        buyLocally(purchase, callback);
    });
    const auto refused = [=] {
        releaseGold();
        showFailureMessage("purchase_failed");
        failed();
        // Ask the server for the player's gold, because the player may have spent gold on another device.
        if (!isGuest) syncPlayerData();
    };
    const auto answered = [=](const rt::Value& answer) {
        releaseGold();
        const bool isSold = answer["buy_status"] == rt::Value("ok");
        if (isSold) {
            const bool isApplied = applyResponseIfComplete(answer, purchase.changedMembers());
            if (!isApplied) return buyWithoutServer();
            buyWithoutServer.cancel();
            return callback();
        }
        // A guest's gold is counted on this device, so the purchase is possible without the server.
        if (isGuest && !answer["error"].exists()) return buyWithoutServer();
        buyWithoutServer.cancel();
        parseResponse(answer);
        refused();
    };
    sendCommand(command, order,
                {.onAnswer = answered, .onRefused = refused, .onFailed = buyWithoutServer, .price = purchase.price});
}

// Buys an item without asking the server. Only tests need this function. In spite of its name, `fake` means that the player buys
// the item during a level.
void Connection::emulateBuy(int itemID, OwnedCallback<> callback, bool getForFree, int amount, bool fake) {
    const auto item = ShopListItems::getInstance().getBoosterById(itemID);
    if (!item) return Log::e("[Connection] emulateBuy :: no such item", itemID);
    const bool isInLevel = fake;
    Purchase purchase(*item, isInLevel ? Purchase::Place::Level : Purchase::Place::Shop);
    if (getForFree) purchase.price = 0;
    if (amount > 0 && !isInLevel) purchase.count = amount; // during a level, the player always buys a single item
    if (getForFree || canAfford(purchase.price)) return buyLocally(purchase, callback);
    BuySeedsPopup::instance().show();
}

void Connection::buyLocally(const Purchase& purchase, OwnedCallback<> callback) {
    changeSaveLocally(purchase.network, [&purchase](rt::Value save) { purchase.applyToSave(save); });
    uploadGuestSave(purchase.network);
    callLater(callback);
}

void Connection::Purchase::applyToSave(const rt::Value save) const {
    rt::Value user = save["user"], boosters = save["user_boosters"];
    SaveRecord::addGold(user, -price);
    if (id == ShopListItems::LIFE) return user.set("life", user["max_life"]);
    if (id == ShopListItems::LOCATION) return user.set("level", user["level"].integer() + 1);
    if (isUsedAtOnce(id)) return;

    rt::Value entry = SaveRecord::boosterEntry(boosters, id);
    if (!entry.exists()) {
        entry =
            rt::Value::record({{"user_id", user["uid"].text(Main::player.network_id)},
                               {"booster_id", id},
                               {"count", 0},
                               {"days", id == ShopListItems::BOOST_PLUS_1 ? -1 : amuletDuration}}); // 0 or less: no time limit
        boosters.push(entry);
    }
    if (ShopListItems::isBoosterIsAmuletWithTime(id)) return startAmulet(save, entry);
    entry.set("count", entry["count"].integer() + count);
    if (id == ShopListItems::AMULET_OF_LIFE)
        for (const char* const member : {"max_life", "life"}) user.set(member, SaveRecord::MAX_LIVES_WITH_AMULET);
}

void Connection::Purchase::startAmulet(const rt::Value& save, rt::Value amulet) const {
    if (amulet["count"].integer() > 0)
        Log::i("[Connection] emulateBuy :: the amulet is already owned, so its time starts again:", id);
    amulet.set("count", 1);
    // If the device's clock is wrong, store 0 as the time of purchase. The amulet's remaining time then decreases only while the
    // game is running.
    amulet.set("buyTime", isClockWrong(save) ? 0 : std::floor(rt::wallClock()));
    amulet.set("days", amuletDuration); // the remaining time in seconds, in spite of its name
    amulet.set("expiresDefault", amuletDuration);
    // In the amulet, `first_vip` determines how long the VIP subscription lasts. In `user`, it says that the player has already
    // used the special price for new players.
    if (isFirstVip || amulet.has("first_vip")) amulet.set("first_vip", int(isFirstVip));
    if (isFirstVip) save["user"].set("first_vip", 1);
}

std::vector<const char*> Connection::Purchase::changedMembers() const {
    if (id == ShopListItems::LIFE) return {"coins", "life"};
    if (id == ShopListItems::LOCATION) return {"coins", "level"};
    if (id == ShopListItems::AMULET_OF_LIFE) return {"coins", "life", "max_life", "user_boosters"};
    if (isUsedAtOnce(id)) return {"coins"};
    return {"coins", "user_boosters"};
}

// Opens the window that sells gold, which older names call seeds. If `answer` is given, applies this answer of the server first.
void Connection::getSeedPackCallback(const rt::Value& answer) {
    if (answer.exists()) parseResponse(answer);
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner
    BuySeedsPopup::instance().show();
}

// -- gold

bool Connection::addCoins(int amount) {
    const bool isPayment = amount < 0;
    if (isPayment && !canAfford(-amount)) return false;
    changeGold(PellSocApi::network(), amount);
    if (PellSocApi::isNO()) sendSaveToMobServer(PellSocApi::NO);
    return true;
}

void Connection::changeGold(const std::string& network, int amount) {
    changeSaveLocally(network, [amount](rt::Value save) {
        rt::Value user = save["user"];
        SaveRecord::addGold(user, amount);
        user.set("seeds", user["coins"]); // an older name for the same amount
    });
}

void Connection::sendSeeds(int count, OwnedCallback<> callback, const std::string& social) {
    const std::string network = PellSocApi::network();
    if (PellSocApi::isNO()) {
        changeGold(network, count);
        if (social == PellSocApi::NO) sendSaveToMobServer(social);
        return callLater(callback);
    }

    // Until the change has ended, it is stored in the save as unconfirmed. If the game is closed before the server has answered,
    // the game itself changes the gold at the next start. If the player pays, the gold is reserved.
    addUnconfirmedGold(network, count);
    const OneTimeCallback releaseGold = reserveGold(network, std::max(0, -count));
    const OneTimeCallback endUnconfirmedChange([network, count, releaseGold] {
        releaseGold();
        addUnconfirmedGold(network, -count);
    });
    const OneTimeCallback callBackOnce(callback);
    const OneTimeCallback changeWithoutServer([=] {
        const SaveTransaction together;
        endUnconfirmedChange();
        changeGold(network, count);
        callBackOnce();
    });
    const auto answered = [=](const rt::Value& answer) {
        const SaveTransaction together;
        rt::runGuarded("gold change", callBackOnce);
        const bool isAmountUnchanged =
            answer["ok"] == rt::Value("ok") && answer["user"]["coins"].integer(-1) == load()["user"]["coins"].integer();
        if (!applyResponseIfComplete(answer, {"coins"})) return changeWithoutServer();
        // The server has accepted the command, but has not changed the gold. So the game must change the gold on this device. Do
        // not do this during this callback. Otherwise, `Command::endWithCallback` would assume that the server may have changed
        // the gold, too.
        if (isAmountUnchanged && count != 0) return callLater(changeWithoutServer);
        changeWithoutServer.cancel();
        endUnconfirmedChange();
    };
    checkNetwork([=](bool isReachable) {
        if (!isReachable) return changeWithoutServer();
        sendCommand(COMMAND_ADD_COINS, rt::Value::record({{"coins", count}}),
                    {.onAnswer = answered, .onFailed = changeWithoutServer});
    });
}

// Adds `amount` to both sums of unconfirmed gold changes. To remove a gold change from these sums, pass the opposite amount.
void Connection::addUnconfirmedGold(const std::string& network, int amount) {
    unconfirmedGoldSinceGameStart[network] += amount;
    addUnconfirmedGoldToSave(network, amount);
}

// If the game was closed before the server had confirmed a gold change, the save still contains this change as unconfirmed. This
// function then makes the change without the server.
void Connection::applyUnconfirmedGold() {
    const std::string network = PellSocApi::network();
    // The gold changes of this run are still waiting for the server's answer. All others were left by an earlier run.
    const std::int64_t unconfirmedGold = load()[unconfirmedGoldKey].integer();
    const int goldOfEarlierRuns = int(unconfirmedGold - unconfirmedGoldSinceGameStart[network]);
    if (goldOfEarlierRuns == 0) return;
    const SaveTransaction together;
    addUnconfirmedGoldToSave(network, -goldOfEarlierRuns); // this gold is no longer waiting for an answer
    const auto addToPlayersGold = [&] { changeGold(network, goldOfEarlierRuns); };
    applyUncertainChange(addToPlayersGold); // "uncertain", because the server may already have made the same change
}

} // namespace hollyfen
