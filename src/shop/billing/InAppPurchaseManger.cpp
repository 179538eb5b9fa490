#include "shop/billing/InAppPurchaseManger.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/SeedPacksList.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Guard.h"
#include "runtime/device/Device.h"
#include "runtime/store/Stores.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/ShopParts.h"
#include "shop/billing/Product.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

constexpr int waitsForBilling = 5;
constexpr double billingWait = 1000, paymentWait = 120'000; // milliseconds
constexpr double pauseBetweenQuestions = 60;                // seconds
// Name of the setting with the latest prices from the store: a record {price, price_text} for each product name.
constexpr const char* pricesKey = "items";

rt::devices::Module& store() { return *rt::device().billing; }

bool tell(const char* function, const rt::Value& arguments = rt::Value::list()) {
    return rt::guarded("a call to the store", [&] { store().call(function, arguments); });
}

bool isOnline() { return NetworkChecker::getInstance().networkAvailable(false); }

rt::Value productIds() {
    const rt::Value packs = SeedPacksList::getList(), offers = SeedPacksList::getActionsList();
    rt::Value ids = rt::Value::list();
    for (const rt::Value& pack : packs.items()) ids.push(Product::idOf(Product::ofPack(pack)));
    for (const rt::Value& offer : offers.items()) ids.push(Product::idOf(Product::ofDayOffer(offer)));
    ids.push(Product::idOf(Product::WHEEL));
    return ids;
}

} // namespace

InAppPurchaseManger::InAppPurchaseManger() {
    store().on("started", this, &InAppPurchaseManger::onStarted);
    store().on("products", this, &InAppPurchaseManger::onProducts);
    store().on("restored", this, &InAppPurchaseManger::onRestored);
    store().on("purchased", this, [this](rt::Event& event) { processOrder(event.data); });
    store().on("canceled", this, &InAppPurchaseManger::onFailed);
    store().on("failed", this, &InAppPurchaseManger::onFailed);
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &InAppPurchaseManger::onNetwork);
    // Once a minute, try again to start the store module and to verify unfinished orders. No event reports that the store or our
    // server has become available.
    rt::clock().every(pauseBetweenQuestions, this, [this] {
        if (!started_ || !unfinished_.empty()) restoreTransactions();
    });
}

InAppPurchaseManger& InAppPurchaseManger::instance() {
    static auto& manager = *new InAppPurchaseManger;
    return manager;
}

// -- the store module and the prices

bool InAppPurchaseManger::isAvailable() { return store().supported() && Verification::isPossible(); }

void InAppPurchaseManger::init() {
    if (isAvailable() && !instance().started_) tell("start");
}

void InAppPurchaseManger::onStarted() {
    started_ = true;
    restoreTransactions();
    getProducts();
}

void InAppPurchaseManger::onNetwork() {
    if (!isOnline()) return;
    restoreTransactions();
    getProducts();
}

void InAppPurchaseManger::getProducts() {
    init();
    if (isAvailable() && instance().started_ && !gotProductsFromStore) tell("products", productIds());
}

void InAppPurchaseManger::onProducts(rt::Event& event) {
    rt::Value prices = rt::Value::record();
    for (const rt::Value& product : std::as_const(event.data).items())
        if (product["price"].number() > 0 && !product["price_text"].text().empty())
            prices.set(Product::nameOf(product["id"].text()), product);
    if (prices.empty() || gotProductsFromStore) return;
    SharedManager::setSetting(SharedManager::KEY_COOKIES, pricesKey, prices);
    gotProductsFromStore = true;
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::APP_PRODUCTS_LOADED);
}

std::optional<StorePrice> InAppPurchaseManger::priceOf(const std::string& product) {
    const rt::Value known = SharedManager::getSetting(SharedManager::KEY_COOKIES, pricesKey)[product];
    if (!isAvailable() || !known.isRecord()) return {};
    return StorePrice{known["price"].number(), known["price_text"].text()};
}

// -- before the payment

void InAppPurchaseManger::buy(const rt::Value& order, Handler paid, Handler failed) {
    InAppPurchaseManger& manager = instance();
    if (manager.running_) return failed("another order is running");
    const std::string product = order["itemName"].text();
    manager.running_ = {Product::idOf(product), OrderBook::Buyer::present(), Connection::goldOf(product), std::move(paid),
                        std::move(failed)};
    LevelLoadingPanel::getInstance().hold();
    if (!isAvailable()) return manager.fail("not supported", "bank_no_store"_text);
    manager.waitForBilling(waitsForBilling);
}

// Requests the list of unfinished orders from the store. When the list arrives, onRestored() sends the new order. Do not send
// it earlier: the class OrderBook stores only one buyer for each product, so the new order would overwrite the buyer of an
// unfinished order.
void InAppPurchaseManger::waitForBilling(int waitsLeft) {
    if (waitsLeft == 0) return fail("the store has not sent its unfinished orders", "bank_no_prices"_text);
    running_->timer = rt::timers().after(billingWait, this, [this, waitsLeft] { waitForBilling(waitsLeft - 1); });
    restoreTransactions();
}

void InAppPurchaseManger::askStore() {
    rt::timers().cancel(running_->timer);
    const std::string id = running_->productId, product = Product::nameOf(id);
    if (!running_->buyer.isPresent()) return fail("another player has logged in", "purchase_failed"_text);
    if (!priceOf(product) || !Connection::canCredit(product)) return fail("unknown product", "purchase_failed"_text);
    if (product == Product::WHEEL && WheelOfFortuneManager::haveFailedTry())
        return fail("the player has an unused spin of the wheel", "purchase_failed"_text);
    const rt::Value replaced = OrderBook::begin(id, running_->gold);
    if (!rt::stores().sync()) {
        OrderBook::takeBack(id, replaced);
        return fail("the order could not be saved", "purchase_failed"_text);
    }
    running_->replaced = replaced;
    // If the player pays after this timeout, the game credits the product as soon as the store reports the order.
    running_->timer =
        rt::timers().after(paymentWait, this, [this] { fail("the store does not respond", "bank_no_prices"_text); });
    if (tell("buy", rt::Value::list({id})) || !isAwaited(id)) return;
    OrderBook::takeBack(id, replaced);
    fail("the request to the store has failed", "purchase_failed"_text);
}

void InAppPurchaseManger::onFailed(rt::Event& event) {
    const std::string productId = event.data["product_id"].text();
    if (!isAwaited(productId) || !running_->replaced || unfinished_.contains(productId)) return;
    OrderBook::decline(productId, *running_->replaced);
    Connection::SaveTransaction::write(); // otherwise, an earlier buyer's late payment could go to this player after a crash
    if (event.type == "canceled") return endOrder().failed("canceled");
    fail(event.data["error"].text("declined"), "purchase_failed"_text);
    // The store may have declined this order because of an earlier unfinished order that the game does not know. So ask the store
    // for its unfinished orders.
    restoreTransactions();
}

// -- after the payment

void InAppPurchaseManger::restoreTransactions() {
    init();
    if (isAvailable() && instance().started_) tell("restore");
}

void InAppPurchaseManger::onRestored(rt::Event& event) {
    unfinished_.clear(); // the new list replaces the old one, because another device may have finished some orders
    for (const rt::Value& order : std::as_const(event.data).items()) processOrder(order);
    // The player's new order was waiting for the store's list of unfinished orders. Send the new order now. But if an earlier
    // order for the same product is still unfinished, do not ask the player to pay again.
    if (running_ && !running_->replaced && !unfinished_.contains(running_->productId)) askStore();
}

void InAppPurchaseManger::processOrder(const rt::Value& reported) {
    const PaidOrder order{reported["order_id"].text(), reported["product_id"].text(), reported["receipt"].text()};
    if (order.id.empty() || order.productId.empty())
        return Log::e("[InAppPurchaseManger] processOrder :: the store has reported an order without ids");
    unfinished_.insert(order.productId);
    if (!OrderBook::isRead()) return;
    if (OrderBook::isCredited(order.id)) return finish(order);
    if (isAwaited(order.productId))
        rt::timers().cancel(running_->timer);
    else if (!isOnline())
        return;
    if (!verifying_.insert(order.id).second) return;
    Verification::ask(order, OrderBook::buyerOf(order.productId),
                      {this, [this, order](bool confirmed) { onVerified(order, confirmed); }});
}

void InAppPurchaseManger::onVerified(const PaidOrder& order, bool confirmed) {
    verifying_.erase(order.id);
    // Look up the buyer before `credit` removes the entry from the order book.
    const bool isHis = OrderBook::buyerOf(order.productId).isPresent();
    if (confirmed && credit(order)) {
        finish(order);
        if (!isAwaited(order.productId)) return;
        // The order that was just credited may be an earlier order for the same product, made by another player. If the current
        // player's own order was not sent to the store yet, send it now.
        return isHis || running_->replaced ? endOrder().paid(order.productId) : askStore();
    }
    // This order is still unfinished. But `onRestored` may have removed the order's product from `unfinished_`, because it used a
    // list that the store had made before this payment. So add the product again.
    unfinished_.insert(order.productId);
    const bool isNews = isHis && announced_.insert(order.id).second;
    if (isAwaited(order.productId))
        fail("not confirmed", isHis ? "purchase_pending"_text : "bank_no_prices"_text);
    else if (isNews)
        tellFailure("purchase_pending"_text);
}

// Credits the product to the buyer and marks the order as credited. Writes both changes to the database together, so that no
// order is credited twice. Returns false if the caller must try again later.
bool InAppPurchaseManger::credit(const PaidOrder& order) {
    const std::string product = Product::nameOf(order.productId);
    const OrderBook::Buyer buyer = OrderBook::buyerOf(order.productId);
    if (order.productId != Product::idOf(product) || !Connection::canCredit(product)) return false;
    // If the buyer's save is not on this device, leave the order unfinished until the buyer plays on this device again.
    if (!Connection::saveOf(buyer.network, buyer.owner).exists()) return false;
    // Do not credit the order if the device cannot save data. The game would forget that the order is credited, and would credit
    // it again at each start.
    if (!rt::stores().sync()) return false;
    {
        const Connection::SaveTransaction together;
        rt::Value paid = OrderBook::promiseOf(order.productId);
        paid.set("itemName", product);
        OrderBook::markCredited(order.id, order.productId);
        Connection::onOrderSeedsComplete(paid, true, buyer.network, buyer.owner);
    }
    if (product != Product::WHEEL && buyer.isPresent()) {
        SoundManager::playSound(MSound::GOLD_ARRIVES);
        NotificationToaster::getInstance().show(LangManager::get("purchase_done"), NotificationToaster::CHECK_MARK, true);
    }
    return true;
}

// Tells the store that the order is finished, but only if the credited product is saved. The store does not report a finished
// order again.
void InAppPurchaseManger::finish(const PaidOrder& order) {
    if (!rt::stores().sync()) return;
    unfinished_.erase(order.productId);
    tell("finish", rt::Value::list({order.id}));
}

// -- the order that the player is waiting for

bool InAppPurchaseManger::isAwaited(const std::string& productId) const { return running_ && running_->productId == productId; }

InAppPurchaseManger::Running InAppPurchaseManger::endOrder() {
    Running order = *std::exchange(running_, {});
    rt::timers().cancel(order.timer);
    LevelLoadingPanel::getInstance().release();
    return order;
}

void InAppPurchaseManger::fail(const std::string& reason, const char* textKey) {
    Log::w("[InAppPurchaseManger] buy ::", running_->productId, reason);
    KontagentApiWrapperMobile::instance().trackError("payment", "PURSHASE_FAILED");
    tellFailure(textKey);
    endOrder().failed(reason);
}

} // namespace hollyfen
