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

// The save contains the sum of all gold changes that the server has not confirmed yet. Adds `amount` to this sum. This does not
// change the player's gold.
void addUnconfirmedGoldToSave(const std::string& network, int amount) {
    rt::Value save = Connection::load(network);
    const double sum = save[unconfirmedGoldKey].number() + amount;

    // If the sum is 0, everything is confirmed, and the save does not need it.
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

// Called when the game asks the server to add `amount` to the player's gold. A negative amount is a payment. Notes the amount in
// the save, so that the change is not lost if the game is closed before the server answers. Call the returned function to remove
// the note.
//
// This function does not change the player's gold. The gold changes only when the command has ended.
OneTimeCallback noteGoldChange(const std::string& network, int amount) {
    // Write the note.
    addUnconfirmedGold(network, amount);

    // If it is a payment, reserve the gold, so that the player cannot spend it in the shop in the meantime.
    const int payment = std::max(0, -amount); // 0 if the player gets gold
    const OneTimeCallback releasePayment = reserveGold(network, payment);

    // The returned function undoes both.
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

// Called when the player buys an item with gold. Counts the purchase for the player's quests, and posts it on Facebook.
void reportPurchase(const Booster& item) {
    // A quest can ask the player to buy an amulet. An amulet in a sale does not count.
    const bool isInSale = item.isAction(), isAmulet = item.type() == Booster::TYPE_AMULET;
    if (isAmulet && !isInSale) QuestManager::instance().trackProgress(QuestEvent::BUY_AMULET, 1);

    // The text of the post depends on the purchase. Most items are not posted. fbAction() does nothing if the player is not on
    // Facebook.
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
        getSeedPackCallback(); // opens this window
        return false;
    }

    // Report the purchase to the statistics.
    constexpr int amount = 1;
    constexpr bool isRealMoney = false;
    PellStatistics::trackPayment(purchase.price, amount, Main::player.level(), isRealMoney, purchase.id);

    // Show a spinner. At the end, the purchase hides the spinner and calls `callback` or `failed`.
    purchase.blockScreenUntilEnd(callback, failed);

    // Buy the item. Without a connection, the game itself takes the gold and adds the item.
    if (isOnline()) {
        reportPurchase(*booster); // to the social network and the quests
        buyAtServer(COMMAND_BUY_BOOSTER, purchaseParameters(*booster), purchase);
    } else {
        buyLocally(purchase);
    }
    return true;
}

// The player buys a single item for gold during a level. Calls `callback` when the player has got the item, or `failed` if they
// do not get it. Returns false if the purchase cannot start, for example because the player has too little gold.
bool Connection::buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) {
        failed();
        return false;
    }

    // If the player has too little gold, open the window that sells gold.
    Purchase purchase(*booster, Purchase::Place::Level);
    if (!canAfford(purchase.price)) {
        Log::i("[Connection] buyLevelBooster :: not enough gold for", booster->id);
        getSeedPackCallback(); // opens this window
        failed();
        return false;
    }

    // Show a spinner until the purchase has ended. buyLocally() and buyAtServer() below end the purchase. This hides the spinner,
    // and calls `callback` or `failed`.
    purchase.blockScreenUntilEnd(callback, failed);

    // A guest has no account at the server. So the game itself takes the gold and adds the item.
    if (purchase.isGuest()) {
        buyLocally(purchase);
        return true;
    }

    // All other players buy the item at the server. So first check the connection. This can take a second. Meanwhile, the player
    // keeps the gold, but it is reserved: they cannot spend it on something else.
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);
    checkNetwork([purchase, booster, releaseGold](bool isReachable) {
        // The check has ended, and so does its reservation. Now the purchase begins, which takes the gold.
        releaseGold();
        if (isReachable)
            buyAtServer(COMMAND_BUY_LEVEL_BOOSTER, rt::Value::record({{"booster_id", booster->id}}), purchase);
        else
            buyLocally(purchase); // the game tells the server later
    });
    return true;
}

// The player buys an item for gold. Asks the server to take the gold and to add the item.
//
// The purchase can end in three ways:
// - The server has sold the item. Its answer contains the new item and the remaining gold, which the game copies into the save.
// - The server has refused the purchase. The player does not get the item, and keeps the gold.
// - There is no answer, or it lacks the item or the gold. The game then takes the gold and adds the item itself. If the server
//   has done the same, the game notices this with the server's next answer, so that the player pays only once.
void Connection::buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase) {
    // Reserve the gold, so that the player cannot spend it on something else before the server has answered.
    const OneTimeCallback releaseGold = reserveGold(purchase.network, purchase.price);

    // Called when the server has answered. Also called if it does not answer; `answer` is then empty.
    const auto onEnded = [purchase, releaseGold](ServerAnswer& answer) {
        releaseGold(); // the next steps change the gold in the save

        // The server has refused the purchase.
        if (purchase.isRefusedBy(answer)) {
            parseResponse(answer.data); // shows the server's error message if there is one
            purchase.endWithoutItem();  // shows a message, and calls `onNotBought`
            return;
        }

        // If the server has sold the item, copy the item and the remaining gold into the save. applyIfContains() returns false if
        // the answer lacks one of them.
        const bool isSoldByServer = answer.data["buy_status"] == rt::Value("ok");
        const bool isItemInSave = isSoldByServer && answer.applyIfContains(purchase.changedMembers());

        // Otherwise, the game itself takes the gold and adds the item. Both branches end the purchase by calling `onBought`.
        if (isItemInSave)
            purchase.onBought();
        else
            buyLocally(purchase);
    };

    // Send the command. `price` takes no gold. If the answer is lost, it tells the game how much gold the server may have taken.
    askServer(command, order, onEnded, {.price = purchase.price});
}

bool Connection::Purchase::isRefusedBy(const ServerAnswer& answer) const {
    if (!answer.exists()) return answer.isRefusal;
    const bool isSold = answer.data["buy_status"] == rt::Value("ok");
    // A guest has no account at the server. So the game may sell the item itself, unless the server reports an error.
    const bool canGameSellItem = isGuest() && !answer.data["error"].exists();
    return !isSold && !canGameSellItem;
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

// The player has bought an item, and the server has not changed the player's data. Takes the gold from the player's save, and
// gives the player the item.
void Connection::Purchase::applyToSave(rt::Value& save) const {
    // `user` is a part of the save, not a copy. So the changes below change the save.
    rt::Value user = save["user"];
    SaveRecord::addGold(user, -price);

    if (id == ShopListItems::LIFE)
        user.set("life", user["max_life"]); // the player gets all lives back
    else if (id == ShopListItems::LOCATION)
        user.set("level", user["level"].integer() + 1); // opens the next location on the map, which begins with the next level
    else if (!isUsedAtOnce(id))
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
        user.set("max_life", SaveRecord::MAX_LIVES_WITH_AMULET);
        user.set("life", SaveRecord::MAX_LIVES_WITH_AMULET);
    }
}

// The player has bought an item. The save contains one entry for each kind of item. Returns the entry of the bought item, which
// the caller then changes. If the player has never had this item, first adds an entry with the count 0.
rt::Value Connection::Purchase::findOrAddEntry(rt::Value& save) const {
    // Look for the entry. The result is a part of the save, not a copy.
    rt::Value boosters = save["user_boosters"], entry = SaveRecord::boosterEntry(boosters, id);
    if (entry.exists()) return entry;

    // The new entry also says in how many seconds the item expires:
    // - For an amulet, this is `duration`, for example 86400 for one day.
    // - All other items never expire. `duration` is then 0.
    // - The booster BOOST_PLUS_1 never expires either, but its entry gets -1.
    const int secondsLeft = id == ShopListItems::BOOST_PLUS_1 ? -1 : duration;

    // Add a new entry.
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

    // New players can buy the VIP subscription once with a special price and a special duration. Store whether they have done so.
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

// Asks the game server to add `amount` to the player's gold. If there is no answer, or if the server has not changed the gold,
// the game changes the gold in the save itself.
//
// Calls `callback` once when the request has ended. `callback` must not read the player's gold, because the gold may change only
// after this call.
void Connection::changeGoldAtServer(int amount, OwnedCallback<> callback) {
    // This object writes a note about the change into the save. If the game is closed before the request has ended, it finds the
    // note at its next start, and changes the gold then.
    const GoldChange change{PellSocApi::network(), amount};

    // Called when the request has ended. If there is no answer, `answer` is empty.
    //
    // If the game cannot apply the answer because of an exception, this function is called a second time, with an empty answer.
    // `notifyCaller` then does nothing, because it calls `callback` only once.
    const auto onEnded = [change, notifyCaller = OneTimeCallback(callback)](ServerAnswer& answer) {
        const SaveTransaction together; // writes all changes to the disk in one step
        if (answer.exists()) {
            // Tell the caller that the server has answered. runGuarded() catches exceptions of `callback`, so that the next line
            // always runs.
            rt::runGuarded("gold change", notifyCaller);
            change.applyAnswer(answer); // changes the gold in the save
        } else {
            // There is no answer, so change the gold here.
            change.makeLocally();
            notifyCaller();
        }
    };

    // Send the command. Without a connection, this calls `onEnded` with an empty answer.
    askServerIfReachable(COMMAND_ADD_COINS, rt::Value::record({{"coins", amount}}), onEnded);
}

// The game has asked the server to change the player's gold, for example from 100 to 120. Called with the server's answer. There
// are three cases:
// - The answer contains the new amount, 120. The game copies it into the save.
// - The answer still contains the old amount, 100. The server has not changed the gold, so the game does it.
// - The answer contains no amount. The game changes the gold itself.
void Connection::GoldChange::applyAnswer(ServerAnswer& answer) const {
    // Compare the answer with the save, which still contains the old amount. Do this before the next step, which changes the
    // save.
    const bool hasServerIgnoredRequest = hasSameGoldAsSave(answer.data) && amount != 0;

    // Copy the server's amount into the save. The result is false if the answer contains no amount.
    const bool containsAmount = answer.applyIfContains({"coins"});

    // The save also contains a note about this change. The game would make the change at its next start if the note was still
    // there. So all three branches remove the note. makeLocally() also changes the gold.
    if (!containsAmount) {
        makeLocally();
    } else if (hasServerIgnoredRequest) {
        // Wait until the command has ended. If the game changes the gold during a command, it assumes that the server may have
        // made the same change. But here, the server has certainly not made it.
        callLater([change = *this] { change.makeLocally(); });
    } else {
        markAsDone(); // only removes the note, because the gold is already right
    }
}

// Changes the gold in the player's save.
void Connection::GoldChange::makeLocally() const {
    const SaveTransaction together; // writes both changes to the disk in one step
    markAsDone();
    changeGold(network, amount);
}

// Called when the game opens a save. The game may have been closed while it was waiting for the server to change the player's
// gold. The save then still contains a note about this change, for example "add 20". Changes the gold now.
void Connection::applyUnconfirmedGold() {
    const std::string network = PellSocApi::network();
    const int amount = goldNotedInEarlierRuns(network);
    if (amount == 0) return;        // there is no such note
    const SaveTransaction together; // writes all changes to the disk in one step

    // Remove the note, so that the gold does not change again at the next start.
    removeGoldNote(network, amount);

    // Change the gold in the save, for example from 100 to 120.
    //
    // It is unknown whether the server has already made this change before the game was closed. So
    // changeSaveWithoutCountingTwice() also notes in the save that the server has either 100 or 120 gold. The server's next
    // answer shows which of them is right. Only if the server still has 100 gold, the game sends the missing 20.
    changeSaveWithoutCountingTwice([&] { changeGold(network, amount); });
}

} // namespace hollyfen
