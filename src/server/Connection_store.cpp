#include "server/Connection.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "data/SeedPacksList.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "server/PlayerSave.h"
#include "server/ServerAnswer.h"
#include "shop/BuySeedsPopup.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/billing/OrderBook.h"
#include "shop/billing/Product.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"
#include "social/networks/FBMNetwork.h"

#include <optional>
#include <string_view>

namespace hollyfen {
namespace {

constexpr std::string_view packPrefix = Product::PACK_PREFIX, dayOfferPrefix = Product::DAY_OFFER_PREFIX,
                           wheelSpinProduct = Product::WHEEL;

// The product that the player has ordered last, and the callback for this order. Orders for other products do not call this
// callback.
std::string orderedProduct;
OwnedCallback<> onOrderCredited;

OwnedCallback<> onWheelUpdated; // the callback of the last call of `updateWheelData`
void callOnWheelUpdated() { std::exchange(onWheelUpdated, {})(); }

// The gold that the player gets for a product. `bonus`: additional gold during a sale.
struct GoldAmount {
    int baseGold = 0, bonus = 0;
    // Not an int, because an old order can contain a very high bonus.
    std::int64_t total() const { return std::int64_t(baseGold) + bonus; }
};

// Returns how much gold the player gets for a product that they buy for real money. Returns an empty value if there is no such
// product.
//
// The game has these products:
// - "wheel": a spin of the wheel of fortune, which brings no gold
// - "sell_out", or a longer name that contains it: a special pack of gold
// - "coins_pack_100": the normal pack of gold with the id "100"
// - "coins_pack_action_14": an offer of the day, the pack with the id "14"
std::optional<GoldAmount> goldFor(const std::string& product) {
    if (product == wheelSpinProduct) return GoldAmount{}; // 0 gold

    // The game's list of packs does not contain the pack "sell_out". Its amount of gold is stored in ACTION_COINS_COUNT.
    const bool isSalePack = product.find("sell_out") != std::string::npos;
    if (isSalePack) return GoldAmount{.baseGold = Connection::ACTION_COINS_COUNT};

    // The names of all other packs begin with "coins_pack_". The names of the day's offers begin with "coins_pack_action_". The
    // rest of the name is the pack's id.
    if (!product.starts_with(packPrefix)) return std::nullopt;
    const bool isDayOffer = product.starts_with(dayOfferPrefix);
    const std::string packId = product.substr((isDayOffer ? dayOfferPrefix : packPrefix).size()); // for example "100" or "14"

    // Look up the pack in the game's list. An offer of the day never has a bonus.
    const int gold = SeedPacksList::getSeedPackById(packId)["count"].integer();
    if (gold <= 0) return std::nullopt; // the list does not contain this pack
    return GoldAmount{.baseGold = gold, .bonus = isDayOffer ? 0 : BuySeedsPopupMobile::bonusGoldOf(product)};
}

// Called when a player has paid for an order. Returns the amount of gold that the shop showed to the player before the purchase.
// The price list may have changed since then. Returns an empty value if there is no such product.
std::optional<GoldAmount> promisedGold(const rt::Value& order, const std::string& product) {
    // This is what the player would get for the product now.
    std::optional<GoldAmount> gold = goldFor(product);

    // The player gets `baseGold` + `bonus`. So choose the bonus so that the sum is the promised amount.
    const int promisedTotal = order["gold"].integer();
    if (gold && promisedTotal > 0)
        gold->bonus = promisedTotal - gold->baseGold;
    else if (gold && order["bonus"].exists())
        gold->bonus = order["bonus"].integer(); // only orders of older versions of the game contain `bonus`
    return gold;
}

// Called when the player wants to buy a pack of gold for real money. Opens the payment window of the app store. `callback` is
// called when the player has received the gold, and `failed` if the purchase has failed.
void orderProduct(const rt::Value& pack, const std::string& product, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!pack.isRecord() || !PellSocApi::api) {
        Log::e("[Connection] order :: no such pack:", product);
        return failed();
    }

    // Remember the callback. deliverProduct() calls it when it has added the gold to the player's save.
    orderedProduct = product;
    onOrderCredited = std::move(callback);

    // Open the payment window. After the payment, InAppPurchaseManger calls deliverProduct(), so `paid` is not needed.
    constexpr int count = 1;
    const auto onFailed = [failed](const rt::Value&) { failed(); };
    PellSocApi::api->showPaymentOrOrderBox(pack["price"].number(), count, product, "item", /*paid=*/nullptr,
                                           {rt::permanentCallbackOwner(), onFailed});
}

// `network` and `owner`: social network and account of the player who has paid for an order; empty: those of the current player.
OrderBook::Buyer buyerOrCurrentPlayer(const std::string& network, const std::string& owner) {
    const std::string code = network.empty() ? PellSocApi::network() : PellSocApi::getNetworkNameByKey(network);
    return {code, owner.empty() ? Connection::ownerIdOfSave(code) : owner};
}

void logFailedDelivery(const std::string& product) {
    Log::e("[Connection] onOrderSeedsComplete :: not credited, no such pack or buyer:", product);
}

// Gives the player a spin of the wheel of fortune.
void addPaidSpin(rt::Value save) {
    save.set("have_failed_try", true); // in spite of its name, this member means that the player has a paid spin
    Connection::SaveTransaction::write();
}

// Shows the bought gold in the game, and counts it for the quests. `save` is the current player's save, which already contains
// the gold.
void showAndCountBoughtGold(const rt::Value& save, const std::string& product, int goldWithoutBonus) {
    Main::player.setCoins(save["user"]["coins"].integer());
    if (product.starts_with(dayOfferPrefix)) Main::player.setHasBoughtOfferPack(1);
    QuestManager::instance().trackProgress(QuestEvent::BUY_SEEDS, goldWithoutBonus);
    const bool isLatestOrder = product == orderedProduct;
    const OwnedCallback<> callback = isLatestOrder ? std::exchange(onOrderCredited, {}) : nullptr;
    rt::runGuarded("credited order", [callback] { callback ? callback() : BuySeedsPopup::buySeedsCallBack(); });
}

} // namespace

// Gold that a player has bought for real money.
struct Connection::BoughtGold {
    void deliverTo(rt::Value& save) const;
    void addBoughtGold(rt::Value& save) const;
    void showAndUpload(const rt::Value& save) const;
    bool isOneTimeOffer() const { return product.starts_with(dayOfferPrefix); } // true if each player can buy it only once

    std::string product;
    GoldAmount gold;
    OrderBook::Buyer buyer;
};

// -- gold for money

bool Connection::canDeliverProduct(const std::string& itemName) { return goldFor(itemName).has_value(); }
int Connection::goldInProduct(const std::string& itemName) { return int(goldFor(itemName).value_or(GoldAmount{}).total()); }

void Connection::buyCoinsPack(const rt::Value& pack, OwnedCallback<> callback, OwnedCallback<> failed) {
    const std::string id = pack["pack_id"].text();
    orderProduct(SeedPacksList::getSeedPackById(id), std::string(packPrefix) + id, std::move(callback), std::move(failed));
}

void Connection::buySaleActionPack(const rt::Value& pack, OwnedCallback<> callback, OwnedCallback<> failed) {
    orderProduct(pack, pack["pack_name"].text(), std::move(callback), std::move(failed));
}

// Called when a player has paid real money for a product: gold, or a spin of the wheel of fortune. Adds the product to the save
// of this player. Returns false if there is no such product, or if this device does not have the player's save.
//
// `network`, `owner`: the buyer's social network and account, because another player may have logged in since the purchase. If
// they are empty, the buyer is the current player.
bool Connection::deliverProduct(const rt::Value& order, const std::string& network, const std::string& owner) {
    // Read the name of the product, for example "coins_pack_100". It is in one of these two members.
    const std::string product = order["itemName"].text().empty() ? order["itemId"].text() : order["itemName"].text();
    Log::i("[Connection] onOrderSeedsComplete ::", product, network);

    // Find out how much gold the shop has promised to the buyer. For a spin, this is 0.
    const std::optional<GoldAmount> gold = promisedGold(order, product);
    if (!gold) {
        logFailedDelivery(product); // there is no such product
        return false;
    }

    // Open the buyer's save.
    const OrderBook::Buyer buyer = buyerOrCurrentPlayer(network, owner);
    const SaveTransaction together; // writes all changes of the save to the disk in one step
    rt::Value save = findAccountSave(buyer.socialNetwork, buyer.accountId); // the save itself, not a copy
    if (!save.exists()) {
        logFailedDelivery(product); // this device does not have the save
        return false;
    }

    // Add the product to the save.
    if (product == wheelSpinProduct)
        addPaidSpin(save);
    else
        BoughtGold{product, *gold, buyer}.deliverTo(save);
    return true;
}

// Called when a player has paid for gold. Gives them the gold. `save` is the buyer's save.
void Connection::BoughtGold::deliverTo(rt::Value& save) const {
    const bool isBuyerPlaying = buyer.isCurrentPlayer(); // false: another player has logged in since the purchase
    addBoughtGold(save);
    FBMNetwork::AppEvent_EVENT_NAME_PURCHASED(int(gold.total())); // reports the purchase to the statistics
    if (isBuyerPlaying) showAndUpload(save);                      // otherwise, the buyer sees the gold after their next login
}

void Connection::BoughtGold::addBoughtGold(rt::Value& save) const {
    markSaveAsChanged(save, buyer.socialNetwork); // the buyer's next command then also uploads the new gold
    rt::Value user = save["user"];                // a part of the save, not a copy
    PlayerSave::addGold(user, double(gold.total()));
    if (isOneTimeOffer()) user.set("action_seeds", 1); // the player cannot buy this offer again
    SaveTransaction::write();                          // makes sure that the save is written to the disk
}

// The player has bought gold, which `save` already contains. Shows the gold in the game, and sends it to the servers.
void Connection::BoughtGold::showAndUpload(const rt::Value& save) const {
    showAndCountBoughtGold(save, product, gold.baseGold); // the quests count only the gold without the bonus
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) syncPlayerData(); // sends the gold to the game server, which keeps the player's account
    if (isOneTimeOffer()) uploadSaveAfterOneTimeOffer(buyer.socialNetwork);
}

// Called when the player has bought an offer that each player can buy only once. Their save now says that they have used the
// offer. Uploads the save immediately, so that the player cannot buy the offer again on another device.
//
// If that device has uploaded a different save, the server ignores the first upload. The second upload replaces the other save.
void Connection::uploadSaveAfterOneTimeOffer(const std::string& network) {
    const auto replaceOtherSave = [network] {
        // A guest, a player without an account, may now be choosing between the two saves in a dialog. Do not decide for them.
        const bool mayGuestBeChoosing = network == PellSocApi::NO && !hasServerStoredGuestSave();
        if (!mayGuestBeChoosing) forceSaveUpload(network);
    };
    sendSaveToMobServer(network, {rt::permanentCallbackOwner(), replaceOtherSave});
}

// -- the wheel of fortune

// Sends a command about the wheel of fortune to the server, for example when the player spins the wheel. `handler` gets the
// server's answer, and must update the player's gold and items itself. `failed` is called if there is no answer.
void Connection::sendWheelCommand(const rt::Value& params, OwnedCallback<> failed, OwnedCallback<const rt::Value&> handler) {
    Log::i("[Connection] wheel ::", rt::json::write(params));

    // Called when the server has answered. If there is no handler, or if its window has closed, the player must still get the
    // prize.
    const auto answered = [handler](const rt::Value& answer) {
        if (handler) return handler(answer);
        parseResponse(answer); // updates the player's gold and items
    };

    // A spin can cost gold. If the answer is lost, the game must know how much gold the server may have taken.
    const int spinPrice = WheelOfFortuneManager::instance().spinPrice();
    sendCommand(COMMAND_WHEEL, params, {.onAnswer = answered, .onFailed = failed, .goldServerMayTake = spinPrice});
}

void Connection::getWheelData(OwnedCallback<const rt::Value&> handler) {
    sendCommand(COMMAND_WHEEL_DATA, {},
                {.onAnswer = handler, .onRefused = [handler] { handler({}); }, .onFailed = &NetworkChecker::showNoNetwork});
}

// Asks the server for the current prizes of the wheel of fortune. Calls `callback` when the server has answered, even if it has
// refused the request. If there is no answer, `callback` is not called.
void Connection::updateWheelData(OwnedCallback<> callback) {
    // Without any account, the player has no wheel.
    const bool hasNoAccount = PellSocApi::isNO() && MobileNetworkingManager::gs_uid.empty(); // not even at the game services
    if (hasNoAccount) return;

    // Remember the callback. If an earlier callback is still waiting, it is not called any more.
    onWheelUpdated = std::move(callback);

    const auto onEnded = [](ServerAnswer& answer) {
        answer.apply(); // stores the prizes
        const bool hasServerAnswered = answer.exists() || answer.isRefusal;
        if (hasServerAnswered) callOnWheelUpdated();
    };
    askServer(COMMAND_WHEEL, rt::Value::record({{"w_data", R"({"action":"update"})"}}), onEnded);
}

} // namespace hollyfen
