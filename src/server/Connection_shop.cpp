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
#include "server/PlayerSave.h"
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
          isVipAtSpecialPrice(id == ShopListItems::VIP_SUBSCRIPTION && Booster::useFirst() && !item.isVipBeenUsed()) {}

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
    bool isGuest() const { return socialNetwork == PellSocApi::NO; }
    // Additional moves and additional time are used at once, so the player never owns these items.
    bool isUsedImmediately() const { return std::ranges::count(ShopListItems::IMMEDIATE_USE_LIST, id) > 0; }
    // `ItemInSave`: the server has sold the item, and the save already contains it. `GameMustAddItem`: the server has not refused
    // the purchase, but the game must change the save itself, for example because there is no answer.
    enum class Result { ItemInSave, GameMustAddItem, Refused };
    Result applyAnswer(ServerAnswer& answer) const;
    void handleAnswer(ServerAnswer& answer) const;
    ServerAnswerHandler reserveGoldUntilAnswer() const;
    void applyToSave(rt::Value& save) const;
    void addItem(rt::Value& save) const;
    rt::Value findOrAddEntry(rt::Value& save) const;
    int initialSecondsLeft() const { return id == ShopListItems::BOOST_PLUS_1 ? -1 : duration; } // 0 or -1: never expires
    void startAmulet(rt::Value& save, rt::Value& amulet) const;
    void endWithoutItem() const; // tells the player that the purchase has failed
    // Returns which of the player's data the purchase changes. The server's answer must contain this data.
    std::vector<const char*> requiredAnswerKeys() const;

    std::string socialNetwork = PellSocApi::network();
    int id, price, count;
    int duration;             // seconds until an amulet expires; 0 for other items
    bool isVipAtSpecialPrice; // true if the player buys the VIP subscription at the special price for new players

    // One of these two functions is called at the end of the purchase.
    std::function<void()> onBought, onNotBought;
};

namespace {

// Member of the save: the sum of all gold changes that the server has not confirmed yet.
constexpr std::string_view pendingGoldKey = "awaited_gold";

// Member of an item in the save: the remaining time in seconds, in spite of its name.
constexpr const char* secondsLeftKey = "days";

// Key: code of a social network. Value: gold that is reserved for running purchases.
std::map<std::string, std::int64_t> reservedGold;
// Key: code of a social network. Value: the sum of the gold changes that were made since the program was started and that the
// server has not confirmed yet.
std::map<std::string, std::int64_t> pendingGoldThisSession;

// The save contains the sum of all gold changes that the server has not confirmed yet. Adds `amount` to this sum. This does not
// change the player's gold.
void addPendingGoldToSave(const std::string& network, int amount) {
    rt::Value save = Connection::load(network);
    const double sum = save[pendingGoldKey].number() + amount;

    // If the sum is 0, everything is confirmed, and the save does not need it.
    if (sum == 0)
        save.remove(pendingGoldKey);
    else
        save.set(pendingGoldKey, sum);
    Connection::save(save, network);
}

void removePendingGoldFromSave(const std::string& network, int amount) { addPendingGoldToSave(network, -amount); }

// Reserves gold, so that purchases cannot spend it. Call the returned function to release the gold.
OneTimeCallback reserveGold(const std::string& network, int price) {
    reservedGold[network] += price;
    return OneTimeCallback([network, price] { reservedGold[network] -= price; });
}

void addPendingGold(const std::string& network, int amount) {
    pendingGoldThisSession[network] += amount;
    addPendingGoldToSave(network, amount);
}

// Stores in the save that the player's gold will change by `amount`, until the returned function is called.
OneTimeCallback storePendingGoldChange(const std::string& network, int amount) {
    addPendingGold(network, amount);
    return OneTimeCallback([network, amount] { addPendingGold(network, -amount); });
}

// Returns the sum of the unconfirmed gold changes that the save already contained when the game was started.
int pendingGoldLastSession(const std::string& network) {
    const std::int64_t notedGold = Connection::load()[pendingGoldKey].integer();
    return int(notedGold - pendingGoldThisSession[network]);
}

// Returns true if the server has accepted a command, but its answer contains the same amount of gold as the save.
bool hasSameGoldAsSave(const rt::Value& answer) {
    const bool isAccepted = answer["ok"] == rt::Value("ok");
    return isAccepted && answer["user"]["coins"].integer(-1) == Connection::load()["user"]["coins"].integer();
}

// Opens the window that sells gold for money.
void openGoldShop() { Connection::getSeedPackCallback(); } // older names call gold "seeds"

// Calls `call` only after the current function has returned, as if a server had answered.
void callLater(std::function<void()> call) { rt::timers().afterMilliseconds(0, rt::permanentCallbackOwner(), std::move(call)); }

// Called when the player orders an item in the shop. Counts the order for the player's quests, and posts it on Facebook.
void reportOrder(const Booster& item) {
    // A quest can ask the player to buy an amulet. An amulet in a sale does not count.
    const bool isInSale = item.isAction(), isAmulet = item.type() == Booster::TYPE_AMULET;
    if (isAmulet && !isInSale) QuestManager::instance().trackProgress(QuestEvent::BUY_AMULET, 1);

    // The text of the post depends on the purchase. Most items are not posted. fbAction() does nothing if the player is not on
    // Facebook.
    const auto post = [&item](const FBAction& story) { PellSocApi::fbAction(story, rt::Value::record({{"id", item.id}})); };
    const bool isVipSubscription = item.id == std::to_string(ShopListItems::VIP_SUBSCRIPTION);
    const bool isVipOffer = isVipSubscription && Booster::useFirst(); // for some time, new players pay a special price
    if (isInSale || isVipOffer)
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
    LevelLoadingPanel::getInstance().keepSpinnerVisible();
    return OneTimeCallback([] { LevelLoadingPanel::getInstance().allowSpinnerToHide(); });
}

int Connection::priceOf(const Booster& item, bool inLevel) {
    if (inLevel && item.getLevelPrice() > 0) return item.getLevelPrice();
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return item.firstBuy()->price; // the special price for new players
    return ShopDialogMobile::tryGetStockPriceFor(item.id, item.getPrice());
}

// The player buys an item in the shop for gold, which older names call seeds. Calls `callback` when the player has got the item,
// or `failed` if they do not get it. Returns false if the purchase cannot start, for example because the player has too little
// gold.
bool Connection::buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }

    // If the player has too little gold, open the window that sells gold.
    Purchase purchase(*booster, Purchase::Place::Shop);
    if (!canAfford(purchase.price)) {
        failed();
        openGoldShop();
        return false;
    }

    // Report the purchase to the statistics.
    constexpr int amount = 1;
    constexpr bool isRealMoney = false;
    PellStatistics::trackPayment(purchase.price, amount, Main::player.level(), isRealMoney, purchase.id);

    // Show a spinner. At the end, the purchase hides the spinner and calls `callback` or `failed`.
    purchase.blockScreenUntilEnd(callback, failed);

    // Buy the item. Without a connection, the game itself takes the gold and adds the item.
    if (isOnline())
        buyShopItemAtServer(*booster, purchase);
    else
        buyWithoutServer(purchase);
    return true;
}

void Connection::buyShopItemAtServer(const Booster& item, const Purchase& purchase) {
    reportOrder(item);
    const rt::Value order = purchaseParameters(item);
    askServer(COMMAND_BUY_BOOSTER, order, purchase.reserveGoldUntilAnswer(), {.goldServerMayTake = purchase.price});
}

// The player buys a single item for gold during a level. At the end, calls `callback`, or `failed` if the player does not get the
// item. Returns false if the purchase cannot even start, for example because the player has too little gold.
bool Connection::buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }

    Purchase purchase(*booster, Purchase::Place::Level);
    if (!canAfford(purchase.price)) {
        Log::i("[Connection] buyLevelBooster :: not enough gold for", booster->id);
        openGoldShop();
        failed();
        return false;
    }

    // Show a spinner. At the end, the purchase hides the spinner and calls `callback` or `failed`.
    purchase.blockScreenUntilEnd(callback, failed);

    // Buy the item. A guest has no account at the server, so the game itself takes the gold and adds the item.
    if (purchase.isGuest())
        buyWithoutServer(purchase);
    else
        buyLevelItemAtServer(*booster, purchase);
    return true;
}

void Connection::buyLevelItemAtServer(const Booster& item, const Purchase& purchase) {
    const rt::Value order = rt::Value::record({{"booster_id", item.id}});
    askServerIfReachable(COMMAND_BUY_LEVEL_BOOSTER, order, purchase.reserveGoldUntilAnswer(),
                         {.goldServerMayTake = purchase.price});
}

// Must be called when the game asks the server for the item. Until the server has answered, the player cannot spend the gold for
// the item on anything else. Returns the function that must get the answer.
Connection::ServerAnswerHandler Connection::Purchase::reserveGoldUntilAnswer() const {
    const auto releaseGold = reserveGold(socialNetwork, price);
    return [purchase = *this, releaseGold](ServerAnswer& answer) {
        releaseGold();
        purchase.handleAnswer(answer);
    };
}

// Called when the server has answered a purchase, or if it does not answer.
void Connection::Purchase::handleAnswer(ServerAnswer& answer) const {
    switch (applyAnswer(answer)) {
    case Result::ItemInSave: return onBought();
    case Result::GameMustAddItem: return buyWithoutServer(*this);
    case Result::Refused:
        parseResponse(answer.receivedData); // shows the server's error message if there is one
        return endWithoutItem();
    }
}

// Called when the server has answered a purchase, or if it does not answer. If the server has sold the item, copies the item and
// the remaining gold into the save. The result says whether the save contains the item now, or the game must add it itself.
Connection::Purchase::Result Connection::Purchase::applyAnswer(ServerAnswer& answer) const {
    const bool isSold = answer.receivedData["buy_status"] == rt::Value("ok");
    if (isSold) {
        const bool isItemInSave = answer.applyIfContains(requiredAnswerKeys()); // false if the answer lacks the item or the gold
        return isItemInSave ? Result::ItemInSave : Result::GameMustAddItem;
    }

    // The server refuses a purchase with the single word "error", or with an error message.
    const bool isError = answer.isRefusal || answer.receivedData["error"].exists();
    if (isError) return Result::Refused;

    // Without an answer, the player gets the item anyway, because they can also buy items offline.
    if (!answer.exists()) return Result::GameMustAddItem;

    // The answer contains neither "ok" nor an error. With such an answer, the server leaves a guest's purchase to the game.
    return isGuest() ? Result::GameMustAddItem : Result::Refused;
}

// Buys an item without asking the server. Only tests need this function.
// - getForFree: true if the player does not pay
// - amount: how many of these items the player gets; 0: the usual number
// - isInLevel: true if the player buys the item during a level
void Connection::emulateBuy(int itemID, OwnedCallback<> callback, bool getForFree, int amount, bool isInLevel) {
    const auto item = ShopListItems::getInstance().getBoosterById(itemID);
    if (!item) return Log::e("[Connection] emulateBuy :: no such item", itemID);

    // Prepare the purchase. During a level, the player always buys a single item.
    Purchase purchase(*item, isInLevel ? Purchase::Place::Level : Purchase::Place::Shop);
    if (getForFree) purchase.price = 0;
    if (amount > 0 && !isInLevel) purchase.count = amount;
    purchase.onBought = callback;

    // Buy the item. If the player has too little gold, open the window that sells gold.
    if (getForFree || canAfford(purchase.price)) return buyWithoutServer(purchase);
    BuySeedsPopup::instance().show();
}

void Connection::Purchase::endWithoutItem() const {
    showFailureMessage("purchase_failed");
    onNotBought();
    // Ask the server for the player's gold, because the player may have spent gold on another device.
    if (!isGuest()) syncPlayerData();
}

// Takes the gold from the save on this device, and adds the item to it. Then calls `onBought`.
void Connection::buyWithoutServer(const Purchase& purchase) {
    changeSaveWithoutServer(purchase.socialNetwork, [&purchase](rt::Value& save) { purchase.applyToSave(save); });
    uploadGuestSave(purchase.socialNetwork);
    callLater(purchase.onBought);
}

// The player has bought an item, and the server has not changed the player's data. Takes the gold from the player's save, and
// gives the player the item.
void Connection::Purchase::applyToSave(rt::Value& save) const {
    // `user` is a part of the save, not a copy. So the changes below change the save.
    rt::Value user = save["user"];
    PlayerSave::addGold(user, -price);

    if (id == ShopListItems::LIFE)
        user.set("life", user["max_life"]); // the player gets all lives back
    else if (id == ShopListItems::LOCATION)
        user.set("level", user["level"].integer() + 1); // opens the next location on the map, which begins with the next level
    else if (!isUsedImmediately())
        addItem(save); // the player now owns the item, and can use it later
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
        user.set("max_life", PlayerSave::MAX_LIVES_WITH_AMULET);
        user.set("life", PlayerSave::MAX_LIVES_WITH_AMULET);
    }
}

// The player has bought an item. The save contains one entry for each kind of item. Returns the entry of the bought item, which
// the caller then changes. If the player has never had this item, first adds an entry with the count 0.
rt::Value Connection::Purchase::findOrAddEntry(rt::Value& save) const {
    rt::Value boosters = save["user_boosters"], entry = PlayerSave::boosterEntry(boosters, id); // parts of the save, not copies
    if (entry.exists()) return entry;

    entry = rt::Value::record({{"user_id", save["user"]["uid"].text(Main::player.network_id)},
                               {"booster_id", id},
                               {"count", 0},
                               {secondsLeftKey, initialSecondsLeft()}});
    boosters.push(entry);
    return entry;
}

// The player has bought an item that works only for some time, for example a VIP subscription. The game calls all these items
// amulets. The time starts now. `amulet` is the item's entry in `save`.
void Connection::Purchase::startAmulet(rt::Value& save, rt::Value& amulet) const {
    // The player can have only one amulet of each kind. If they already have it, its time starts again.
    const bool wasOwned = amulet["count"].integer() > 0;
    if (wasOwned) Log::i("[Connection] emulateBuy :: the amulet is already owned, so its time starts again:", id);
    amulet.set("count", 1);

    // Store the time of purchase. If the device's clock is wrong, this time is unknown (0). The amulet's time then passes only
    // while the game is running.
    const double timeOfPurchase = isClockWrong(save) ? 0 : std::floor(rt::wallClock());
    amulet.set("buyTime", timeOfPurchase);

    // Store how many seconds are left, and for how many seconds the amulet was bought. Now, both are the same.
    amulet.set(secondsLeftKey, duration);
    amulet.set("expiresDefault", duration);

    // New players can buy the VIP subscription once with a special price and a special duration.
    if (isVipAtSpecialPrice) {
        amulet.set("first_vip", 1);       // this subscription has the special duration
        save["user"].set("first_vip", 1); // the player cannot use the offer again
    } else if (amulet.has("first_vip")) {
        amulet.set("first_vip", 0); // this subscription has the normal duration
    }
}

std::vector<const char*> Connection::Purchase::requiredAnswerKeys() const {
    if (id == ShopListItems::LIFE) return {"coins", "life"};
    if (id == ShopListItems::LOCATION) return {"coins", "level"};
    if (id == ShopListItems::AMULET_OF_LIFE) return {"coins", "life", "max_life", "user_boosters"};
    if (isUsedImmediately()) return {"coins"};
    return {"coins", "user_boosters"};
}

// Opens the window that sells gold, which older names call seeds. If `answer` is given, applies this answer of the server first.
void Connection::getSeedPackCallback(const rt::Value& answer) {
    if (answer.exists()) parseResponse(answer);
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner
    BuySeedsPopup::instance().show();
}

// -- gold

// Gold that is reserved for running purchases does not count.
bool Connection::canAfford(int price) {
    const std::int64_t availableGold = Main::player.coins() - reservedGold[PellSocApi::network()];
    return availableGold >= price;
}

bool Connection::addCoins(int amount) {
    const bool isPayment = amount < 0;
    if (isPayment && !canAfford(-amount)) return false;
    addGoldToSave(PellSocApi::network(), amount);
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) sendSaveToMobServer(PellSocApi::NO); // the save server keeps a copy of the guest's save
    return true;
}

void Connection::addGoldToSave(const std::string& network, int amount) {
    changeSaveWithoutServer(network, [amount](rt::Value& save) {
        rt::Value user = save["user"];
        PlayerSave::addGold(user, amount);
        user.set("seeds", user["coins"]); // an older name for the same amount
    });
}

// Adds `count` to the player's gold. `social` matters only for a guest: if it is "no", the guest's save is uploaded immediately.
void Connection::sendSeeds(int count, OwnedCallback<> callback, const std::string& social) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) return changeGoldAtServer(count, callback);
    addGoldToSave(PellSocApi::network(), count);
    const bool mustUploadSave = social == PellSocApi::NO;
    if (mustUploadSave) sendSaveToMobServer(social);
    callLater(callback);
}

// A change of the player's gold that the game server should make. For example, the player has 100 gold and wins 20. If the server
// does not make the change, the game changes the gold in the save itself.
struct Connection::GoldChange {
    // Stores the change in the save. If the game is closed before `markAsDone` is called, it changes the gold at its next start.
    // `callback` is called when the server has answered, or if it does not answer.
    static GoldChange begin(const std::string& network, int goldToAdd, const OwnedCallback<>& callback) {
        const int payment = std::max(0, -goldToAdd); // 0 if the player gets gold
        return {network, goldToAdd, storePendingGoldChange(network, goldToAdd), reserveGold(network, payment),
                OneTimeCallback(callback)};
    }
    // Called when the server has answered, or if it does not answer.
    void handleAnswer(ServerAnswer& answer) const {
        const SaveTransaction together; // writes all changes to the disk in one step
        if (answer.exists()) {
            rt::runGuarded("gold change", notifyCaller); // continues even if the callback throws an exception
            applyAnswer(answer);
        } else {
            changeGoldInSave();
            notifyCaller();
        }
    }
    void applyAnswer(ServerAnswer& answer) const;

    // In the next two functions, the game itself changes the gold in the save.
    void changeGoldInSave() const {
        const SaveTransaction together;
        markAsDone();
        addGoldToSave(socialNetwork, goldToAdd);
    }
    // For a change that the server has certainly not made. Changes the gold after the command's callback. During the callback,
    // the game would assume that the server may have made the same change.
    void changeGoldAndUploadLater() const {
        callLater([change = *this] { change.changeGoldInSave(); });
    }
    void markAsDone() const {
        releaseReservedGold();
        removePendingGoldChange();
    }

    std::string socialNetwork;
    int goldToAdd; // negative if the player pays
    OneTimeCallback removePendingGoldChange, releaseReservedGold, notifyCaller;
};

// Asks the game server to add `amount` to the player's gold. If the server does not do this, the game itself changes the gold in
// the save. Calls `callback` when the request has ended.
void Connection::changeGoldAtServer(int amount, OwnedCallback<> callback) {
    const GoldChange change = GoldChange::begin(PellSocApi::network(), amount, callback);
    const auto onEnded = [change](ServerAnswer& answer) { change.handleAnswer(answer); };
    askServerIfReachable(COMMAND_ADD_COINS, rt::Value::record({{"coins", amount}}), onEnded);
}

// The server has answered how much gold the player has. For example, the player had 100 gold and has won 20. Makes sure that the
// save then contains 120 gold.
void Connection::GoldChange::applyAnswer(ServerAnswer& answer) const {
    // The save still contains 100 gold. If the answer contains the same amount, the server has not added the 20.
    const bool hasServerIgnoredChange = hasSameGoldAsSave(answer.receivedData) && goldToAdd != 0;

    // Copy the server's amount into the save.
    const bool isCopied = answer.applyIfContains({"coins"}); // false if the answer contains no usable amount

    if (!isCopied)
        changeGoldInSave();
    else if (hasServerIgnoredChange)
        changeGoldAndUploadLater(); // so that the server gets the 20, too
    else
        markAsDone(); // the server's amount already includes the change
}

// Called when the game opens a save. If the game was closed while it was waiting for the server to change the player's gold, the
// save still contains this change. Changes the gold now.
void Connection::applyPendingGoldChanges() {
    const std::string network = PellSocApi::network();
    const int amount = pendingGoldLastSession(network);
    if (amount == 0) return;        // there is no such change
    const SaveTransaction together; // writes all changes to the disk in one step
    removePendingGoldFromSave(network, amount);
    addMissingGold(network, amount);
}

void Connection::addMissingGold(const std::string& network, int amount) {
    // If the game was closed while it was waiting for the answer, the server may already have changed the gold.
    applyMissingChange([&] { addGoldToSave(network, amount); });
}

} // namespace hollyfen
