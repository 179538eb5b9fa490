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
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/ServerAnswer.h"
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
          count(place == Place::Level ? 1 : item.getCount()), duration(ShopListItems::getInstance().getBoosterTimeById(item.id)),
          isFirstVip(id == ShopListItems::VIP_SUBSCRIPTION && Booster::useFirst() && !item.isVipBeenUsed()) {}

    // Shows a spinner until the purchase has ended. The player cannot buy, choose or close anything in the meantime. At the end,
    // the purchase hides the spinner and then calls `callback` or `failed`.
    void blockScreenUntilEnd(const OwnedCallback<>& callback, const OwnedCallback<>& failed) {
        const OneTimeCallback unblockScreen = blockScreen();
        onBought = [unblockScreen, callback] {
            unblockScreen();
            callback();
        };
        onNotBought = [unblockScreen, failed] {
            unblockScreen();
            failed();
        };
    }
    bool isGuest() const { return network == PellSocApi::NO; }
    bool isRefusedBy(const ServerAnswer& answer) const; // true if the player must not get the item
    void applyToSave(rt::Value& save) const;
    void addItem(rt::Value& save) const;
    rt::Value findOrAddEntry(rt::Value& save) const;
    void startAmulet(rt::Value& save, rt::Value& amulet) const;
    void endWithoutItem() const; // tells the player that the purchase has failed
    // Returns which of the player's data the purchase changes. The server's answer must contain this data.
    std::vector<const char*> changedMembers() const;

    std::string network = PellSocApi::network();
    int id, price, count;
    int duration;    // seconds until an amulet expires; 0 for other items
    bool isFirstVip; // true if the player buys the VIP subscription at the special price for new players

    // One of these two functions is called at the end of the purchase.
    std::function<void()> onBought, onNotBought;
};

namespace {

// Member of the save: the sum of all gold changes that the server has not confirmed yet.
constexpr std::string_view unconfirmedGoldKey = "awaited_gold";

// Member of an item in the save: the remaining time in seconds, in spite of its name.
constexpr const char* secondsLeftKey = "days";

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

void removeGoldNote(const std::string& network, int amount) { addUnconfirmedGoldToSave(network, -amount); }

// Reserves gold, so that purchases cannot spend it. Call the returned function to release the gold.
OneTimeCallback reserveGold(const std::string& network, int price) {
    reservedGold[network] += price;
    return OneTimeCallback([network, price] { reservedGold[network] -= price; });
}

void addUnconfirmedGold(const std::string& network, int amount) {
    unconfirmedGoldSinceGameStart[network] += amount;
    addUnconfirmedGoldToSave(network, amount);
}

// Called when the game asks the server to add `amount` to the player's gold. Notes the amount in the save, so that the player
// does not lose the gold if the game is closed before the server answers. Call the returned function to remove the note.
OneTimeCallback noteGoldChange(const std::string& network, int amount) {
    addUnconfirmedGold(network, amount);
    const int payment = std::max(0, -amount); // 0 if the player gets gold
    // While the server is taking the payment, the player must not spend the same gold in the shop.
    const OneTimeCallback releasePayment = reserveGold(network, payment);
    return OneTimeCallback([network, amount, releasePayment] {
        releasePayment();
        addUnconfirmedGold(network, -amount);
    });
}

// Returns the sum of the gold changes that were noted in the save before the game was closed.
int goldNotedInEarlierRuns(const std::string& network) {
    const std::int64_t notedGold = Connection::load()[unconfirmedGoldKey].integer();
    return int(notedGold - unconfirmedGoldSinceGameStart[network]);
}

// Returns true if the server has accepted a command, but its answer contains the same amount of gold as the save.
bool hasSameGoldAsSave(const rt::Value& answer) {
    const bool isAccepted = answer["ok"] == rt::Value("ok");
    return isAccepted && answer["user"]["coins"].integer(-1) == Connection::load()["user"]["coins"].integer();
}

// Additional moves and additional time are used at once, so the player never owns these items.
bool isUsedAtOnce(int id) { return std::ranges::count(ShopListItems::IMMEDIATE_USE_LIST, id) > 0; }

// Calls `call` only after the current function has returned, as if a server had answered.
void callLater(std::function<void()> call) { rt::timers().afterMilliseconds(0, rt::permanentOwner(), std::move(call)); }

// Counts the purchase for the quests, and posts it in the social network.
void reportPurchase(const Booster& item) {
    const bool isInSale = item.isAction(), isAmulet = item.type() == Booster::TYPE_AMULET;
    if (isAmulet && !isInSale) QuestManager::instance().trackProgress(QuestEvent::BUY_AMULET, 1);

    const auto post = [&item](const FBAction& story) { PellSocApi::fbAction(story, rt::Value::record({{"id", item.id}})); };
    const bool isVipSubscription = item.id == std::to_string(ShopListItems::VIP_SUBSCRIPTION);
    const bool hasNewPlayerPrice = isVipSubscription && Booster::useFirst(); // a special price during a player's first days
    if (isInSale || hasNewPlayerPrice)
        post(FBAction::BUY_A_SALE_ITEM);
    else if (isVipSubscription)
        post(FBAction::BUY_A_VIP_STATUS);
    else if (isAmulet)
        post(FBAction::BUY_AN_AMULET);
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

OneTimeCallback Connection::blockScreen() {
    LevelLoadingPanel::getInstance().holdSpinner();
    return OneTimeCallback([] { LevelLoadingPanel::getInstance().releaseSpinner(); });
}

int Connection::priceOf(const Booster& item, bool inLevel) {
    if (inLevel && item.getLevelPrice() > 0) return item.getLevelPrice();
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return item.firstBuy()->price; // the special price for new players
    return ShopDialogMobile::tryGetStockPriceFor(item.id, item.getPrice());
}

bool Connection::canAfford(int price) { return Main::player.coins() - reservedGold[PellSocApi::network()] >= price; }

// Buys an item for gold, which older names call seeds.
bool Connection::buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }
    Purchase purchase(*booster, Purchase::Place::Shop);
    if (!canAfford(purchase.price)) {
        failed();
        getSeedPackCallback(); // opens the window that sells gold
        return false;
    }
    constexpr int amount = 1;
    constexpr bool isRealMoney = false;
    PellStatistics::trackPayment(purchase.price, amount, Main::player.level(), isRealMoney, purchase.id);
    purchase.blockScreenUntilEnd(callback, failed); // at the end, calls `callback` or `failed`
    if (isOnline()) {
        reportPurchase(*booster); // to the social network and the quests
        buyAtServer(COMMAND_BUY_BOOSTER, purchaseParameters(*booster), purchase);
    } else {
        buyLocally(purchase);
    }
    return true;
}

// Buys a single item for gold during a level. Calls `callback` when the player has got the item, or `failed` if they do not get
// it. Returns false if the purchase cannot start, for example because the player has too little gold.
bool Connection::buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }
    Purchase purchase(*booster, Purchase::Place::Level);
    if (!canAfford(purchase.price)) {
        Log::i("[Connection] buyLevelBooster :: not enough gold for", booster->id);
        getSeedPackCallback(); // opens the window that sells gold
        failed();
        return false;
    }
    purchase.blockScreenUntilEnd(callback, failed); // when the purchase ends, it calls `callback` or `failed`
    if (purchase.isGuest()) {                       // a guest has no account at the server
        buyLocally(purchase);
        return true;
    }
    // Reserve the gold until the connection check has ended, so that the player cannot spend it on something else.
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);
    checkNetwork([purchase, booster, releaseGold](bool isReachable) {
        releaseGold();
        if (isReachable)
            buyAtServer(COMMAND_BUY_LEVEL_BOOSTER, rt::Value::record({{"booster_id", booster->id}}), purchase);
        else
            buyLocally(purchase); // the game tells the server later
    });
    return true;
}

// The player buys an item for gold. Asks the server to take the gold and to add the item. If the server does not answer, the game
// does both itself.
void Connection::buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase) {
    // The player must not spend the same gold again before the server has answered.
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);
    const auto onEnded = [purchase, releaseGold](ServerAnswer& answer) {
        releaseGold();
        if (purchase.isRefusedBy(answer)) {
            parseResponse(answer.data); // shows the server's error message if there is one
            purchase.endWithoutItem();
            return;
        }
        // Normally, the answer contains the new item and the remaining gold. Both are copied into the save.
        const bool isSoldByServer = answer.data["buy_status"] == rt::Value("ok");
        const bool isItemInSave = isSoldByServer && answer.applyIfContains(purchase.changedMembers());
        if (isItemInSave)
            purchase.onBought();
        else
            buyLocally(purchase); // the answer is missing or incomplete, so the game itself takes the gold and adds the item
    };
    askServer(command, order, onEnded, {.price = purchase.price});
}

bool Connection::Purchase::isRefusedBy(const ServerAnswer& answer) const {
    if (!answer.exists()) return answer.isRefusal;
    const bool isSold = answer.data["buy_status"] == rt::Value("ok");
    // A guest has no account at the server. So the game may sell the item itself, unless the server reports an error.
    const bool canGameSellItem = isGuest() && !answer.data["error"].exists();
    return !isSold && !canGameSellItem;
}

// Buys an item without asking the server. Only tests need this function. `amount`: how many of these items the player gets; 0:
// the usual number.
void Connection::emulateBuy(int itemID, OwnedCallback<> callback, bool getForFree, int amount, bool isInLevel) {
    const auto item = ShopListItems::getInstance().getBoosterById(itemID);
    if (!item) return Log::e("[Connection] emulateBuy :: no such item", itemID);
    Purchase purchase(*item, isInLevel ? Purchase::Place::Level : Purchase::Place::Shop);
    if (getForFree) purchase.price = 0;
    if (amount > 0 && !isInLevel) purchase.count = amount; // during a level, the player always buys a single item
    purchase.onBought = callback;
    if (getForFree || canAfford(purchase.price)) return buyLocally(purchase);
    BuySeedsPopup::instance().show();
}

void Connection::Purchase::endWithoutItem() const {
    showFailureMessage("purchase_failed");
    onNotBought();
    // Ask the server for the player's gold, because the player may have spent gold on another device.
    if (!isGuest()) syncPlayerData();
}

void Connection::buyLocally(const Purchase& purchase) {
    changeSaveLocally(purchase.network, [&purchase](rt::Value& save) { purchase.applyToSave(save); });
    uploadGuestSave(purchase.network);
    callLater(purchase.onBought);
}

void Connection::Purchase::applyToSave(rt::Value& save) const {
    rt::Value user = save["user"];
    SaveRecord::addGold(user, -price);
    if (id == ShopListItems::LIFE)
        user.set("life", user["max_life"]);
    else if (id == ShopListItems::LOCATION)
        user.set("level", user["level"].integer() + 1);
    else if (!isUsedAtOnce(id))
        addItem(save);
}

// The player has bought an item. Adds it to the player's save, which contains an entry for each kind of item.
void Connection::Purchase::addItem(rt::Value& save) const {
    rt::Value entry = findOrAddEntry(save); // a part of the save, not a copy

    // Some amulets only work for a limited time, which begins now.
    const bool isAmuletWithTime = ShopListItems::isBoosterIsAmuletWithTime(id);
    if (isAmuletWithTime) return startAmulet(save, entry);

    // All other items are counted.
    entry.set("count", entry["count"].integer() + count);

    // The amulet of life permanently increases the maximum number of lives, and gives the player all these lives now.
    if (id == ShopListItems::AMULET_OF_LIFE) {
        rt::Value user = save["user"];
        user.set("max_life", SaveRecord::MAX_LIVES_WITH_AMULET);
        user.set("life", SaveRecord::MAX_LIVES_WITH_AMULET);
    }
}

// Returns the item's entry in the save, not a copy. If the player has never had this item, first adds an entry with the count 0.
rt::Value Connection::Purchase::findOrAddEntry(rt::Value& save) const {
    rt::Value boosters = save["user_boosters"], entry = SaveRecord::boosterEntry(boosters, id);
    if (entry.exists()) return entry;
    // `duration` says after how many seconds an amulet expires. It is 0 for items that never expire. Only for BOOST_PLUS_1, the
    // save contains -1 instead of 0.
    const int secondsLeft = id == ShopListItems::BOOST_PLUS_1 ? -1 : duration;
    entry = rt::Value::record({{"user_id", save["user"]["uid"].text(Main::player.network_id)},
                               {"booster_id", id},
                               {"count", 0},
                               {secondsLeftKey, secondsLeft}});
    boosters.push(entry);
    return entry;
}

// The player has bought an amulet, an item that works only for some time. This time starts now. `amulet` is the item's entry in
// `save`.
void Connection::Purchase::startAmulet(rt::Value& save, rt::Value& amulet) const {
    const bool wasOwned = amulet["count"].integer() > 0;
    if (wasOwned) Log::i("[Connection] emulateBuy :: the amulet is already owned, so its time starts again:", id);
    amulet.set("count", 1);
    // If the device's clock is wrong, the time of purchase is unknown (0). The amulet's time then passes only while the game is
    // running.
    const double timeOfPurchase = isClockWrong(save) ? 0 : std::floor(rt::wallClock());
    amulet.set("buyTime", timeOfPurchase);
    amulet.set(secondsLeftKey, duration);
    amulet.set("expiresDefault", duration);

    // New players can buy the VIP subscription once with a special price and a special duration.
    if (isFirstVip) {
        amulet.set("first_vip", 1); // this subscription has the special duration
        rt::Value user = save["user"];
        user.set("first_vip", 1); // the player cannot use the offer again
    } else if (amulet.has("first_vip")) {
        amulet.set("first_vip", 0); // this subscription has the normal duration
    }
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
    changeSaveLocally(network, [amount](rt::Value& save) {
        rt::Value user = save["user"];
        SaveRecord::addGold(user, amount);
        user.set("seeds", user["coins"]); // an older name for the same amount
    });
}

// Adds `count` to the player's gold. `social` matters only for a guest: if it is "no", the guest's save is uploaded immediately.
void Connection::sendSeeds(int count, OwnedCallback<> callback, const std::string& social) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) return changeGoldAtServer(count, callback);
    changeGold(PellSocApi::network(), count);
    const bool mustUploadSave = social == PellSocApi::NO;
    if (mustUploadSave) sendSaveToMobServer(social);
    callLater(callback);
}

// A change of the player's gold that the server should make. If it does not, the game changes the gold in the save itself.
struct Connection::GoldChange {
    void applyAnswer(ServerAnswer& answer) const;
    void makeLocally() const;

    std::string network;
    int amount; // negative if the player pays
    // Until this function is called, the save contains a note about the change. If the game is closed in the meantime, it changes
    // the gold at its next start.
    OneTimeCallback markAsDone = noteGoldChange(network, amount);
};

// Asks the game server to add `amount` to the player's gold. If the server does not do this, the game changes the gold itself.
// Calls `callback` once in both cases. If the server has answered, `callback` is called before the gold changes.
void Connection::changeGoldAtServer(int amount, OwnedCallback<> callback) {
    const GoldChange change{PellSocApi::network(), amount};
    const auto onEnded = [change, notifyCaller = OneTimeCallback(callback)](ServerAnswer& answer) {
        const SaveTransaction together; // writes all changes to the disk in one step
        if (answer.exists()) {
            rt::runGuarded("gold change", notifyCaller); // an exception in the callback must not prevent the gold change
            change.applyAnswer(answer);
        } else {
            change.makeLocally();
            notifyCaller();
        }
    };
    askServerIfReachable(COMMAND_ADD_COINS, rt::Value::record({{"coins", amount}}), onEnded);
}

// The game has asked the server to change the player's gold, for example from 100 to 120. Normally, the answer contains the new
// amount, 120, which is copied into the save. If the answer contains no amount or still 100, the game changes the gold itself.
void Connection::GoldChange::applyAnswer(ServerAnswer& answer) const {
    const bool hasServerIgnoredRequest = hasSameGoldAsSave(answer.data) && amount != 0; // the save still contains the old amount
    const bool containsAmount = answer.applyIfContains({"coins"}); // copies the server's amount into the save
    if (!containsAmount) {
        makeLocally();
    } else if (hasServerIgnoredRequest) {
        callLater([change = *this] { change.makeLocally(); }); // after this command, so that the next command uploads the gold
    } else {
        markAsDone(); // otherwise the game would change the gold again at its next start
    }
}

// Changes the gold in the player's save.
void Connection::GoldChange::makeLocally() const {
    const SaveTransaction together; // writes both changes to the disk in one step
    markAsDone();
    changeGold(network, amount);
}

// Called when the game opens a save. If the game was closed while it was waiting for the server to change the player's gold, the
// save still contains a note with the amount. Changes the gold now.
void Connection::applyUnconfirmedGold() {
    const std::string network = PellSocApi::network();
    const int amount = goldNotedInEarlierRuns(network);
    if (amount == 0) return;
    const SaveTransaction together; // writes all changes to the disk in one step
    removeGoldNote(network, amount);
    // The server may have made the same change before the game was closed.
    changeSaveWithoutCountingTwice([&] { changeGold(network, amount); });
}

} // namespace hollyfen
