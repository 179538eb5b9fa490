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
    Purchase(const Booster& item, bool inLevel)
        : id(rt::Value(item.id).integer()), price(priceOf(item, inLevel)), count(inLevel ? 1 : item.getCount()),
          amuletDuration(ShopListItems::getInstance().getBoosterTimeById(item.id)),
          isFirstVip(id == ShopListItems::VIP_SUBSCRIPTION && Booster::useFirst() && !item.isVipBeenUsed()) {}

    void applyToSave(rt::Value save) const;
    // Returns the members that the server's answer to this purchase must contain. The list is passed to
    // `applyResponseIfComplete`.
    std::vector<const char*> changedMembers() const;

    std::string network = PellSocApi::network();
    int id, price, count, amuletDuration;
    bool isFirstVip;
};

namespace {

// Member of the save: the sum of all gold changes that the server has not confirmed yet.
constexpr const char* unconfirmedGoldKey = "awaited_gold";

// Key: code of a social network. Value: gold that is reserved for running purchases.
std::map<std::string, std::int64_t> reservedGold;
// Key: code of a social network. Value: the sum of the gold changes that were made since the program was started and that the
// server has not confirmed yet.
std::map<std::string, std::int64_t> unconfirmedGoldSinceGameStart;

// Reserves gold for a purchase, so that other purchases cannot spend this gold. Call the returned function to release the gold.
OneTimeCallback reserveGold(const std::string& network, int price) {
    reservedGold[network] += price;
    return OneTimeCallback([network, price] { reservedGold[network] -= price; });
}

bool isUsedAtOnce(int id) { return std::ranges::count(ShopListItems::IMMEDIATE_USE_LIST, id) > 0; }

// Calls `call` only after the current function has returned, as if a server had answered.
void callLater(std::function<void()> call) { rt::timers().afterMilliseconds(0, rt::permanentOwner(), std::move(call)); }

void reportPurchaseToSocialNetwork(const Booster& item) {
    const rt::Value object = rt::Value::record({{"id", item.id}});
    if (item.isAction()) return PellSocApi::fbAction(FBAction::BUY_A_SALE_ITEM, object);
    const bool vip = item.id == std::to_string(ShopListItems::VIP_SUBSCRIPTION);
    if (item.type() == Booster::TYPE_AMULET) QuestManager::instance().trackProgress(QuestEvent::BUY_AMULET, 1);
    if (vip)
        PellSocApi::fbAction(Booster::useFirst() ? FBAction::BUY_A_SALE_ITEM : FBAction::BUY_A_VIP_STATUS, object);
    else if (item.type() == Booster::TYPE_AMULET)
        PellSocApi::fbAction(FBAction::BUY_AN_AMULET, object);
}

rt::Value purchaseParameters(const Booster& item) {
    rt::Value order = rt::Value::record({{"booster_id", item.id}});
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return order;
    if (const rt::Value sale = ShopDialogMobile::saleOf(item.id); sale.exists()) order.set("stock_id", sale["id_"]);
    return order;
}

} // namespace

// -- items

void Connection::blockScreenUntil(OwnedCallback<>& done, OwnedCallback<>& failed) {
    LevelLoadingPanel::getInstance().holdSpinner();
    const OneTimeCallback release([] { LevelLoadingPanel::getInstance().releaseSpinner(); });
    for (OwnedCallback<>* const end : {&done, &failed})
        *end = {rt::permanentOwner(), [release, call = *end] {
                    release();
                    call();
                }};
}

int Connection::priceOf(const Booster& item, bool inLevel) {
    if (inLevel && item.getLevelPrice() > 0) return item.getLevelPrice();
    if (item.isFirstBuyAndUseAndNotVipBeenUsed()) return item.firstBuy()->price;
    return ShopDialogMobile::tryGetStockPriceFor(item.id, item.getPrice());
}

bool Connection::canAfford(int price) { return Main::player.coins() - reservedGold[PellSocApi::network()] >= price; }

bool Connection::buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) return failed(), false;
    const Purchase purchase(*booster, false);
    if (!canAfford(purchase.price)) {
        failed();
        getSeedPackCallback();
        return false;
    }
    PellStatistics::trackPayment(purchase.price, 1, Main::player.level(), false, purchase.id);
    blockScreenUntil(callback, failed);
    if (!isOnline()) return buyLocally(purchase, callback), true;
    reportPurchaseToSocialNetwork(*booster);
    buyAtServer(COMMAND_BUY_BOOSTER, purchaseParameters(*booster), purchase, callback, failed);
    return true;
}

bool Connection::buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!booster) return failed(), false;
    const Purchase purchase(*booster, true);
    if (!canAfford(purchase.price)) {
        Log::i("[Connection] buyLevelBooster :: not enough gold for", booster->id);
        getSeedPackCallback();
        failed();
        return false;
    }
    blockScreenUntil(callback, failed);
    if (PellSocApi::isNO()) return buyLocally(purchase, callback), true;
    const OneTimeCallback release = reserveGold(purchase.network, purchase.price);
    checkNetwork([=](bool reachable) {
        release();
        if (!reachable) return buyLocally(purchase, callback);
        buyAtServer(COMMAND_BUY_LEVEL_BOOSTER, rt::Value::record({{"booster_id", booster->id}}), purchase, callback, failed);
    });
    return true;
}

void Connection::buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase, OwnedCallback<> callback,
                             OwnedCallback<> failed) {
    const OneTimeCallback release = reserveGold(purchase.network, purchase.price);
    const OneTimeCallback local([=] {
        release();
        buyLocally(purchase, callback);
    });
    const auto refused = [=] {
        release();
        showFailureMessage("purchase_failed");
        failed();
        // Ask the server for the player's gold, because the player may have spent gold on another device.
        if (purchase.network != PellSocApi::NO) syncPlayerData();
    };
    const auto answered = [=](const rt::Value& answer) {
        release();
        const bool sold = answer["buy_status"] == rt::Value("ok");
        // A guest's gold is counted on this device, so the purchase is possible without the server.
        if (!sold && purchase.network == PellSocApi::NO && !answer["error"].exists()) return local();
        if (!sold) {
            local.cancel();
            parseResponse(answer);
            return refused();
        }
        if (!applyResponseIfComplete(answer, purchase.changedMembers())) return local();
        local.cancel();
        callback();
    };
    sendCommand(command, order, {.onAnswer = answered, .onRefused = refused, .onFailed = local, .price = purchase.price});
}

void Connection::emulateBuy(int itemID, OwnedCallback<> callback, bool getForFree, int amount, bool fake) {
    const auto item = ShopListItems::getInstance().getBoosterById(itemID);
    if (!item) return Log::e("[Connection] emulateBuy :: no such item", itemID);
    Purchase purchase(*item, fake);
    if (getForFree) purchase.price = 0;
    if (amount > 0 && !fake) purchase.count = amount;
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
        entry = rt::Value::record({{"user_id", user["uid"].text(Main::player.network_id)},
                                   {"booster_id", id},
                                   {"count", 0},
                                   {"days", id == ShopListItems::BOOST_PLUS_1 ? -1 : amuletDuration}});
        boosters.push(entry);
    }
    if (ShopListItems::isBoosterIsAmuletWithTime(id)) {
        if (entry["count"].integer() > 0)
            Log::i("[Connection] emulateBuy :: the amulet is already owned, so its time starts again:", id);
        entry.set("count", 1);
        // If the device's clock is wrong, store 0 as the time of purchase. The amulet's remaining time then decreases only while
        // the game is running.
        entry.set("buyTime", isClockWrong(save) ? 0 : std::floor(rt::wallClock()));
        for (const char* const member : {"days", "expiresDefault"}) entry.set(member, amuletDuration);
        // `first_vip` determines how long the VIP subscription lasts.
        if (isFirstVip || entry.has("first_vip")) entry.set("first_vip", int(isFirstVip));
        if (isFirstVip) user.set("first_vip", 1);
        return;
    }
    entry.set("count", entry["count"].integer() + count);
    if (id == ShopListItems::AMULET_OF_LIFE)
        for (const char* const member : {"max_life", "life"}) user.set(member, SaveRecord::MAX_LIVES_WITH_AMULET);
}

std::vector<const char*> Connection::Purchase::changedMembers() const {
    if (id == ShopListItems::LIFE) return {"coins", "life"};
    if (id == ShopListItems::LOCATION) return {"coins", "level"};
    if (id == ShopListItems::AMULET_OF_LIFE) return {"coins", "life", "max_life", "user_boosters"};
    if (isUsedAtOnce(id)) return {"coins"};
    return {"coins", "user_boosters"};
}

void Connection::getSeedPackCallback(const rt::Value& answer) {
    if (answer.exists()) parseResponse(answer);
    LevelLoadingPanel::getInstance().hideWithoutCook();
    BuySeedsPopup::instance().show();
}

// -- gold

bool Connection::addCoins(int amount) {
    if (amount < 0 && !canAfford(-amount)) return false;
    changeGold(PellSocApi::network(), amount);
    if (PellSocApi::isNO()) sendSaveToMobServer(false, PellSocApi::NO);
    return true;
}

void Connection::changeGold(const std::string& network, int amount) {
    changeSaveLocally(network, [amount](rt::Value save) {
        rt::Value user = save["user"];
        SaveRecord::addGold(user, amount);
        user.set("seeds", user["coins"]);
    });
}

void Connection::sendSeeds(int count, OwnedCallback<> callback, const std::string& social) {
    const std::string network = PellSocApi::network();
    if (PellSocApi::isNO()) {
        changeGold(network, count);
        if (social == PellSocApi::NO) sendSaveToMobServer(false, social);
        return callLater(callback);
    }
    addUnconfirmedGold(network, count);
    const OneTimeCallback settle([network, count, release = reserveGold(network, std::max(0, -count))] {
        release();
        addUnconfirmedGold(network, -count);
    });
    const OneTimeCallback done(callback), local([=] {
        const SaveTransaction together;
        settle();
        changeGold(network, count);
        done();
    });
    const auto answered = [=](const rt::Value& answer) {
        const SaveTransaction together;
        rt::runGuarded("gold change", done);
        const bool onlyConfirmed =
            answer["ok"] == rt::Value("ok") && answer["user"]["coins"].integer(-1) == load()["user"]["coins"].integer();
        if (!applyResponseIfComplete(answer, {"coins"})) return local();
        // The server has accepted the command, but has not changed the gold. So `local` must change the gold on this device. Do
        // not call `local` during this callback. Otherwise, `Command::endWithCallback` would assume that the server may have
        // changed the gold, too.
        if (onlyConfirmed && count != 0) return callLater(local);
        local.cancel();
        settle();
    };
    checkNetwork([=](bool reachable) {
        if (!reachable) return local();
        sendCommand(COMMAND_ADD_COINS, rt::Value::record({{"coins", count}}), {.onAnswer = answered, .onFailed = local});
    });
}

// Adds `amount` to the sum of the unconfirmed gold changes. To remove a gold change from this sum, pass the opposite amount.
void Connection::addUnconfirmedGold(const std::string& network, int amount) {
    unconfirmedGoldSinceGameStart[network] += amount;
    rt::Value save = load(network);
    save.set(unconfirmedGoldKey, save[std::string_view(unconfirmedGoldKey)].number() + amount);
    if (save[std::string_view(unconfirmedGoldKey)].number() == 0) save.remove(unconfirmedGoldKey);
    Connection::save(save, network);
}

void Connection::applyUnconfirmedGold() {
    const std::string network = PellSocApi::network();
    const int left = int(load()[std::string_view(unconfirmedGoldKey)].integer() - unconfirmedGoldSinceGameStart[network]);
    if (left == 0) return;
    const SaveTransaction together;
    unconfirmedGoldSinceGameStart[network] += left;
    addUnconfirmedGold(network, -left);
    applyUncertainChange([&] { changeGold(network, left); });
}

} // namespace hollyfen
