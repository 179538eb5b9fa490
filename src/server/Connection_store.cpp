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
#include "server/SaveRecord.h"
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
                           spinProduct = Product::WHEEL;

// The product that the player has ordered last, and the callback for this order. Orders for other products do not call this
// callback.
std::string orderedProduct;
OwnedCallback<> onOrderCredited;

OwnedCallback<> onWheelUpdated; // the callback of the last call of `updateWheelData`
void callOnWheelUpdated() { std::exchange(onWheelUpdated, {})(); }

// The gold that the player gets for a product. `bonus`: additional gold during a sale.
struct Credit {
    int gold = 0, bonus = 0;
    // Not an int, because an old order can contain a very high bonus.
    std::int64_t total() const { return std::int64_t(gold) + bonus; }
};

// Returns what the player gets for a product that they buy for real money: an amount of gold, and perhaps a bonus. Returns an
// empty value if there is no such product.
std::optional<Credit> creditFor(const std::string& product) {
    // A spin of the wheel of fortune brings no gold, so the result is 0.
    if (product == spinProduct) return Credit{};

    // The sale pack "sell_out" is not in the game's list of packs, so its amount of gold is stored separately.
    const bool isSalePack = product.find("sell_out") != std::string::npos;
    if (isSalePack) return Credit{.gold = Connection::ACTION_COINS_COUNT};

    // All other products are packs of gold, for example "coins_pack_100", or "coins_pack_action_14" for an offer of the day.
    if (!product.starts_with(packPrefix)) return std::nullopt;
    const bool isDayOffer = product.starts_with(dayOfferPrefix);
    const std::string packId = product.substr((isDayOffer ? dayOfferPrefix : packPrefix).size()); // for example "100" or "14"

    // Look up the pack in the game's list. An offer of the day never has a bonus.
    const int gold = SeedPacksList::getSeedPackById(packId)["count"].integer();
    if (gold <= 0) return std::nullopt; // the list does not contain this pack
    return Credit{.gold = gold, .bonus = isDayOffer ? 0 : BuySeedsPopupMobile::bonusGoldOf(product)};
}

// Called when a player has paid for an order. Returns the amount of gold that the shop showed to the player before the purchase.
// The price list may have changed since then. Returns an empty value if there is no such product.
std::optional<Credit> promisedCredit(const rt::Value& order, const std::string& product) {
    // This is what the player would get for the product now.
    std::optional<Credit> credit = creditFor(product);

    // The player gets `gold` + `bonus`. So choose the bonus so that the sum is the promised amount.
    const int promisedGold = order["gold"].integer();
    if (credit && promisedGold > 0)
        credit->bonus = promisedGold - credit->gold;
    else if (credit && order["bonus"].exists())
        credit->bonus = order["bonus"].integer(); // only orders of older versions of the game contain `bonus`
    return credit;
}

// Called when the player wants to buy a pack of gold for real money. Opens the payment window of the app store. `callback` is
// called when the player has received the gold, and `failed` if the purchase has failed.
void orderProduct(const rt::Value& pack, const std::string& product, OwnedCallback<> callback, OwnedCallback<> failed) {
    if (!pack.isRecord() || !PellSocApi::api) {
        Log::e("[Connection] order :: no such pack:", product);
        return failed();
    }

    // Remember the callback. `showBoughtGold` calls it when the game has added the gold to the player's save.
    orderedProduct = product;
    onOrderCredited = std::move(callback);

    // Open the payment window. `onPaid` does nothing, because `showBoughtGold` already calls the callback.
    const auto onPaid = [](const rt::Value&) {};
    constexpr int unusedCount = 0;
    PellSocApi::api->showPaymentOrOrderBox(pack["price"].number(), unusedCount, product, "item", onPaid,
                                           {rt::permanentOwner(), [failed](const rt::Value&) { failed(); }});
}

// `network` and `owner`: social network and account of the player who has paid for an order; empty: those of the current player.
OrderBook::Buyer buyerOf(const std::string& network, const std::string& owner) {
    const std::string code = network.empty() ? PellSocApi::network() : PellSocApi::getNetworkNameByKey(network);
    return {code, owner.empty() ? Connection::saveOwnerId(code) : owner};
}

// Gives the player a spin of the wheel of fortune.
void addPaidSpin(rt::Value save) {
    save.set("have_failed_try", true); // in spite of its name, this member means that the player has a paid spin
    Connection::SaveTransaction::write();
}

// Shows the bought gold in the game. `save` is the current player's save, which already contains the gold.
void showBoughtGold(const rt::Value& save, const std::string& product, int goldWithoutBonus) {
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
    void addToSave(rt::Value& save) const;
    void showAndUpload(const rt::Value& save) const;
    bool isOneTimeOffer() const { return product.starts_with(dayOfferPrefix); } // true if each player can buy it only once

    std::string product;
    Credit credit;
    std::string network; // the buyer's social network
    bool isBuyerPlaying; // false if the buyer has logged out since the purchase
};

// -- gold for money

void Connection::buyCoinsPack(const rt::Value& pack, OwnedCallback<> callback, OwnedCallback<> failed) {
    const std::string id = pack["pack_id"].text();
    orderProduct(SeedPacksList::getSeedPackById(id), std::string(packPrefix) + id, std::move(callback), std::move(failed));
}

void Connection::buySaleActionPack(const rt::Value& pack, OwnedCallback<> callback, OwnedCallback<> failed) {
    orderProduct(pack, pack["pack_name"].text(), std::move(callback), std::move(failed));
}

bool Connection::canCreditProduct(const std::string& itemName) { return creditFor(itemName).has_value(); }

int Connection::goldOfProduct(const std::string& itemName) { return int(creditFor(itemName).value_or(Credit{}).total()); }

// Called when a player has paid real money for a product: a pack of gold ("seeds"), or a spin of the wheel of fortune. Adds the
// product to this player's save, which contains their progress. Returns false if there is no such product or save.
//
// `network` and `owner` are the buyer's social network and account. Another player may have logged in since the purchase. If both
// are empty, the current player is the buyer.
bool Connection::onOrderSeedsComplete(const rt::Value& order, bool /*unused*/, const std::string& network,
                                      const std::string& owner) {
    // Read the name of the product, for example "coins_pack_100".
    const std::string product = order["itemName"].text().empty() ? order["itemId"].text() : order["itemName"].text();
    Log::i("[Connection] onOrderSeedsComplete ::", product, network);

    // The next steps call this function if the buyer cannot get the product.
    const auto fail = [&product] {
        Log::e("[Connection] onOrderSeedsComplete :: not credited, no such pack or buyer:", product);
        return false;
    };

    // Find out how much gold the shop has promised to the buyer. A spin contains no gold.
    const std::optional<Credit> gold = promisedCredit(order, product);
    if (!gold) return fail(); // there is no such product

    // Open the buyer's save.
    const OrderBook::Buyer buyer = buyerOf(network, owner);
    const SaveTransaction together; // its destructor writes all changes to the disk at the end of this function
    rt::Value save = saveOfAccount(buyer.network, buyer.accountId);
    if (!save.exists()) return fail(); // this device has no save of the buyer

    // Add the product to this save. If the buyer is playing now, they also see the new gold.
    if (product == spinProduct)
        addPaidSpin(save);
    else
        BoughtGold{product, *gold, buyer.network, buyer.isCurrentPlayer()}.addToSave(save);
    return true;
}

// Called when a player has paid for gold. Adds the gold to `save`, which contains this player's progress. Another player may have
// logged in since the purchase.
void Connection::BoughtGold::addToSave(rt::Value& save) const {
    // Tell the game that the save will change. The game then sends the new gold to the server with the buyer's next command. This
    // must be the first step, because it remembers the gold that the server knows.
    prepareLocalChange(save, network);

    // Add the gold. `user` is a part of the save, not a copy.
    rt::Value user = save["user"];
    SaveRecord::addGold(user, double(credit.total()));
    if (isOneTimeOffer()) user.set("action_seeds", 1); // 1: the player has used this offer, so the shop no longer shows it

    SaveTransaction::write();                                       // makes the game write all changed saves to the disk
    FBMNetwork::AppEvent_EVENT_NAME_PURCHASED(int(credit.total())); // for the statistics
    if (isBuyerPlaying) showAndUpload(save);                        // otherwise the buyer sees the gold after the next login
}

// The player has bought gold, which `save` already contains. Shows the gold in the game, and sends it to the servers.
void Connection::BoughtGold::showAndUpload(const rt::Value& save) const {
    showBoughtGold(save, product, credit.gold); // the quests count only the gold without the bonus
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) syncPlayerData(); // sends the gold to the game server, which keeps the player's account
    if (isOneTimeOffer()) uploadDayOffer(network);
}

// Called when the player has bought an offer that each player can buy only once. Uploads the player's save immediately.
// Otherwise, the player could buy the offer again on another device.
void Connection::uploadDayOffer(const std::string& network) {
    // Called after the first upload. If the player has also played on another device, the server may have kept that device's
    // save. So upload the save again, and replace the other save.
    const auto onFirstUploadEnded = [network] {
        // But do not replace another save of a guest (a player without a login). The guest chooses in a dialog which of the two
        // saves to keep.
        const bool isGuest = network == PellSocApi::NO;
        if (isGuest && !hasServerStoredGuestSave()) return;
        replaceSaveOnMobServer(network);
    };

    // Start the first upload.
    sendSaveToMobServer(network, {rt::permanentOwner(), onFirstUploadEnded});
}

// -- the wheel of fortune

// Sends a command about the wheel of fortune to the server. For example, the player spins the wheel, or the game asks for the
// prizes. `handler` gets the server's answer. `failed` is called if there is no answer.
void Connection::sendWheelCommand(const rt::Value& params, OwnedCallback<> failed, OwnedCallback<const rt::Value&> handler) {
    Log::i("[Connection] wheel ::", rt::json::write(params));

    const auto answered = [handler](const rt::Value& answer) {
        // `handler` is empty if the caller needs no answer, or if the player has closed the wheel's window. The answer may
        // contain a prize, so add it to the player's progress here.
        if (handler)
            handler(answer);
        else
            parseResponse(answer);
    };

    // A spin can cost gold. If the answer is lost, the game must know how much gold the server may have taken.
    const int price = WheelOfFortuneManager::instance().spinPrice();
    sendCommand(COMMAND_WHEEL, params, {.onAnswer = answered, .onFailed = failed, .price = price});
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

    const auto answered = [](const rt::Value& answer) {
        parseResponse(answer); // stores the prizes
        callOnWheelUpdated();
    };
    // If there is no answer, do nothing. Without this callback, the game would keep the command while it is offline.
    const auto failed = [] {};
    sendCommand(COMMAND_WHEEL, rt::Value::record({{"w_data", R"({"action":"update"})"}}),
                {.onAnswer = answered, .onRefused = &callOnWheelUpdated, .onFailed = failed});
}

} // namespace hollyfen
