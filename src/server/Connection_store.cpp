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

// Returns how much gold the player gets for a product that they buy for real money. `gold` is the normal amount, and `bonus` is
// additional gold during a sale. Returns an empty value if there is no such product.
//
// The game has these products:
// - "wheel": a spin of the wheel of fortune, which brings no gold
// - "sell_out", or a longer name that contains it: a special pack of gold
// - "coins_pack_100": the normal pack of gold with the id "100"
// - "coins_pack_action_14": an offer of the day, the pack with the id "14"
std::optional<Credit> creditFor(const std::string& product) {
    if (product == spinProduct) return Credit{}; // 0 gold

    // The game's list of packs does not contain the pack "sell_out". Its amount of gold is stored in ACTION_COINS_COUNT.
    const bool isSalePack = product.find("sell_out") != std::string::npos;
    if (isSalePack) return Credit{.gold = Connection::ACTION_COINS_COUNT};

    // The names of all other packs begin with "coins_pack_". The names of the day's offers begin with "coins_pack_action_". The
    // rest of the name is the pack's id.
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
// product to this player's save, which contains their progress.
// - `order`: the name of the product, and how much gold the shop has promised to the player
// - `network`, `owner`: the buyer's social network and account; empty: those of the current player
//
// Returns false if there is no such product, or if the buyer's save is not on this device.
bool Connection::onOrderSeedsComplete(const rt::Value& order, bool /*unused*/, const std::string& network,
                                      const std::string& owner) {
    // Read the name of the product, for example "coins_pack_100". It is in one of these two members.
    const std::string product = order["itemName"].text().empty() ? order["itemId"].text() : order["itemName"].text();
    Log::i("[Connection] onOrderSeedsComplete ::", product, network);

    // The next steps call this function if the buyer cannot get the product. It only writes this to the log, and returns false.
    const auto fail = [&product] {
        Log::e("[Connection] onOrderSeedsComplete :: not credited, no such pack or buyer:", product);
        return false;
    };

    // Find out how much gold the buyer gets. This is the amount that the shop has promised before the purchase. It is 0 for a
    // spin.
    const std::optional<Credit> gold = promisedCredit(order, product);
    if (!gold) return fail(); // there is no such product

    // Open the buyer's save. Another player may have logged in since the purchase, so this may not be the current player's save.
    const OrderBook::Buyer buyer = buyerOf(network, owner);
    const SaveTransaction together; // writes all changes to the disk at the end of this function
    rt::Value save = saveOfAccount(buyer.network, buyer.accountId);
    if (!save.exists()) return fail(); // this device has no save of the buyer

    // Add the spin or the gold to this save. If the buyer is the current player, addToSave() also shows the new gold.
    if (product == spinProduct)
        addPaidSpin(save);
    else
        BoughtGold{product, *gold, buyer.network, buyer.isCurrentPlayer()}.addToSave(save);
    return true;
}

// Called when a player has paid for gold. Adds the gold to the buyer's save, `save`. Another player may have logged in since the
// purchase. The buyer then sees the gold after their next login.
void Connection::BoughtGold::addToSave(rt::Value& save) const {
    // The game server does not know the new gold yet. prepareLocalChange() stores in the save how much gold the server has. With
    // the buyer's next command, the game compares this amount with the gold in the save, and sends the difference. So this step
    // must come before the gold is added.
    prepareLocalChange(save, network);

    // Add the gold. `user` is a part of the save, not a copy.
    rt::Value user = save["user"];
    SaveRecord::addGold(user, double(credit.total()));

    // Each player can buy an offer of the day only once. Store that the buyer has used it, so that the shop no longer shows it.
    if (isOneTimeOffer()) user.set("action_seeds", 1);

    // Write all saves that have changed to the disk.
    SaveTransaction::write();

    // Report the purchase to the statistics.
    FBMNetwork::AppEvent_EVENT_NAME_PURCHASED(int(credit.total()));

    // If the buyer is playing now, show the new gold, and send it to the server immediately.
    if (isBuyerPlaying) showAndUpload(save);
}

// The player has bought gold, which `save` already contains. Shows the gold in the game, and sends it to the servers.
void Connection::BoughtGold::showAndUpload(const rt::Value& save) const {
    showBoughtGold(save, product, credit.gold); // the quests count only the gold without the bonus
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) syncPlayerData(); // sends the gold to the game server, which keeps the player's account
    if (isOneTimeOffer()) uploadDayOffer(network);
}

// Called when the player has bought an offer that each player can buy only once. Their save now says that they have used the
// offer. Uploads the save immediately, so that the player cannot buy the offer again on another device.
//
// The save server keeps only one save of each player. If the player has uploaded a different save from another device, the server
// does not store the first upload. The next step then depends on the player:
// - A player with an account: the game uploads the save again, and this time it replaces the other save.
// - A guest, a player without a login: a dialog asks the guest which of the two saves to keep. So there is no second upload.
//
// If the server has stored the first upload, the second one contains the same save and changes nothing.
void Connection::uploadDayOffer(const std::string& network) {
    // Called after the first upload.
    const auto onFirstUploadEnded = [network] {
        const bool isGuest = network == PellSocApi::NO;
        if (isGuest && !hasServerStoredGuestSave()) return; // the guest chooses in the dialog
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
