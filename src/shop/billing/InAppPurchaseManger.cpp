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

constexpr int maxStoreRetries = 5;
constexpr double storeRetryDelay = 1000, paymentTimeout = 120'000; // milliseconds
constexpr double secondsBetweenRestores = 60;                      // seconds
// Name of the setting with the latest prices from the store: a record {price, price_text} for each product name.
constexpr const char* pricesKey = "items";

rt::devices::NativeModule& storeModule() { return *rt::device().billing; }

bool callStore(const char* function, const rt::Value& arguments = rt::Value::list()) {
    return rt::runGuarded("a call to the store", [&] { storeModule().call(function, arguments); });
}

rt::Value productIds() {
    const rt::Value packs = SeedPacksList::getList(), offers = SeedPacksList::getActionsList();
    rt::Value ids = rt::Value::list();
    for (const rt::Value& pack : packs.items()) ids.push(Product::idOf(Product::nameOfPack(pack)));
    for (const rt::Value& offer : offers.items()) ids.push(Product::idOf(Product::nameOfDayOffer(offer)));
    ids.push(Product::idOf(Product::WHEEL));
    return ids;
}

// Returns true if the game can credit this product now.
bool canCredit(const std::string& productId, const OrderBook::Buyer& buyer) {
    const std::string product = Product::nameOf(productId);
    const bool isProductOfThisGame = productId == Product::idOf(product); // the id begins with the game's prefix
    if (!isProductOfThisGame || !Connection::canCreditProduct(product)) return false;
    // If the buyer's save is not on this device, leave the order unfinished until the buyer plays on this device again.
    if (!Connection::saveOfAccount(buyer.network, buyer.accountId).exists()) return false;
    // Do not credit the order if the device cannot save data. The game would forget that the order is credited, and would credit
    // it again at each start.
    const bool canSaveData = rt::stores().syncToDisk();
    return canSaveData;
}

} // namespace

InAppPurchaseManger::InAppPurchaseManger() {
    storeModule().on("started", this, &InAppPurchaseManger::onStoreStarted);
    storeModule().on("products", this, &InAppPurchaseManger::onProductsLoaded);
    storeModule().on("restored", this, &InAppPurchaseManger::onOrdersRestored);
    storeModule().on("purchased", this, [this](rt::Event& event) { processOrder(event.data); });
    storeModule().on("canceled", this, &InAppPurchaseManger::onOrderFailed);
    storeModule().on("failed", this, &InAppPurchaseManger::onOrderFailed);
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &InAppPurchaseManger::onNetworkChanged);
    // Once a minute, try again to start the store module and to verify unfinished orders. No event reports that the store or our
    // server has become available.
    rt::clock().everySeconds(secondsBetweenRestores, this, [this] {
        if (!isStoreStarted_ || !unfinishedProducts_.empty()) restoreTransactions();
    });
}

InAppPurchaseManger& InAppPurchaseManger::instance() {
    static auto& manager = *new InAppPurchaseManger;
    return manager;
}

// -- the store module and the prices

bool InAppPurchaseManger::isAvailable() { return storeModule().supported() && Verification::isPossible(); }

void InAppPurchaseManger::init() {
    if (isAvailable() && !instance().isStoreStarted_) callStore("start");
}

void InAppPurchaseManger::onStoreStarted() {
    isStoreStarted_ = true;
    restoreTransactions();
    getProducts();
}

void InAppPurchaseManger::onNetworkChanged() {
    if (!NetworkChecker::isOnline()) return;
    restoreTransactions();
    getProducts();
}

void InAppPurchaseManger::getProducts() {
    init();
    if (isAvailable() && instance().isStoreStarted_ && !gotProductsFromStore) callStore("products", productIds());
}

void InAppPurchaseManger::onProductsLoaded(rt::Event& event) {
    rt::Value prices = rt::Value::record();
    for (const rt::Value& product : std::as_const(event.data).items()) {
        const bool hasPrice = product["price"].number() > 0 && !product["price_text"].text().empty();
        if (hasPrice) prices.set(Product::nameOf(product["id"].text()), product);
    }
    if (prices.empty() || gotProductsFromStore) return;
    SharedManager::setSetting(SharedManager::KEY_COOKIES, pricesKey, prices);
    gotProductsFromStore = true;
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::APP_PRODUCTS_LOADED);
}

std::optional<StorePrice> InAppPurchaseManger::priceOf(const std::string& product) {
    const rt::Value lastPrice = SharedManager::getSetting(SharedManager::KEY_COOKIES, pricesKey)[product];
    if (!isAvailable() || !lastPrice.isRecord()) return {};
    return StorePrice{lastPrice["price"].number(), lastPrice["price_text"].text()};
}

// -- before the payment

// Lets the player buy a product at the device's app store.
void InAppPurchaseManger::buy(const rt::Value& order, Handler paid, Handler failed) {
    InAppPurchaseManger& manager = instance();
    if (manager.runningOrder_) return failed("another order is running");
    const std::string product = order["itemName"].text();
    manager.runningOrder_ = {Product::idOf(product), OrderBook::Buyer::current(), Connection::goldOfProduct(product),
                             std::move(paid), std::move(failed)};
    LevelLoadingPanel::getInstance().holdSpinner(); // shows a spinner until the order has ended
    if (!isAvailable()) return manager.failRunningOrder("not supported", "bank_no_store"_text);
    // The store must first report its unfinished orders, because the player may already have paid for this product.
    manager.sendOrderWhenUnfinishedOrdersAreKnown(maxStoreRetries);
}

// Requests the list of unfinished orders from the store. When the list arrives, onOrdersRestored() sends the new order. Do not
// send it earlier: the class OrderBook stores only one buyer for each product, so the new order would overwrite the buyer of an
// unfinished order.
void InAppPurchaseManger::sendOrderWhenUnfinishedOrdersAreKnown(int waitsLeft) {
    if (waitsLeft == 0) return failRunningOrder("the store has not sent its unfinished orders", "bank_no_prices"_text);
    runningOrder_->timer = rt::timers().afterMilliseconds(
        storeRetryDelay, this, [this, waitsLeft] { sendOrderWhenUnfinishedOrdersAreKnown(waitsLeft - 1); });
    restoreTransactions();
}

// Returns the reason why the running order must not be sent to the store, or null if there is none.
const char* InAppPurchaseManger::problemWithRunningOrder() const {
    const std::string product = Product::nameOf(runningOrder_->productId);
    if (!runningOrder_->buyer.isCurrentPlayer()) return "another player has logged in";
    if (!priceOf(product) || !Connection::canCreditProduct(product)) return "unknown product";
    if (product == Product::WHEEL && WheelOfFortuneManager::haveFailedTry()) return "the player has an unused spin of the wheel";
    return nullptr;
}

void InAppPurchaseManger::sendOrderToStore() {
    rt::timers().cancel(runningOrder_->timer);
    if (const char* const problem = problemWithRunningOrder()) return failRunningOrder(problem, "purchase_failed"_text);

    // The game must not forget who the buyer is. So write the order to disk before the player can pay.
    const OrderBook::Entry savedOrder = OrderBook::addEntry(runningOrder_->productId, runningOrder_->promisedGold);
    const bool isOrderSaved = rt::stores().syncToDisk();
    if (isOrderSaved) return letPlayerPay(savedOrder);
    savedOrder.remove();
    failRunningOrder("the order could not be saved", "purchase_failed"_text);
}

// Asks the store to show its payment window.
void InAppPurchaseManger::letPlayerPay(const OrderBook::Entry& savedOrder) {
    runningOrder_->savedOrder = savedOrder;
    runningOrder_->isSent = true; // set this before the call below, because the store may report a result during the call
    // If the player pays after this timeout, the game credits the product as soon as the store reports the order.
    runningOrder_->timer = rt::timers().afterMilliseconds(
        paymentTimeout, this, [this] { failRunningOrder("the store does not respond", "bank_no_prices"_text); });

    const std::string& id = savedOrder.productId;
    const bool hasCallSucceeded = callStore("buy", rt::Value::list({id}));
    const bool hasOrderEnded = !isPlayerWaitingFor(id); // true if the store has reported a result during the call
    if (hasCallSucceeded || hasOrderEnded) return;
    // The store has not asked the player to pay, so forget this order.
    savedOrder.remove();
    rt::stores().syncToDisk(); // saves this change immediately, so that a crash cannot undo it
    failRunningOrder("the request to the store has failed", "purchase_failed"_text);
}

// Returns true if the store has asked the player to pay for this product, and has not reported a payment yet.
bool InAppPurchaseManger::isWaitingForPayment(const std::string& productId) const {
    const bool wasOrderSent = isPlayerWaitingFor(productId) && runningOrder_->isSent;
    const bool isPaymentReported = unfinishedProducts_.contains(productId);
    return wasOrderSent && !isPaymentReported;
}

// Called when the player has cancelled the payment, or when the store has declined the order.
void InAppPurchaseManger::onOrderFailed(rt::Event& event) {
    const std::string productId = event.data["product_id"].text();
    if (!isWaitingForPayment(productId)) return; // for example, the player has already paid; then onVerified() ends the order
    runningOrder_->savedOrder.markDeclined();
    rt::stores().syncToDisk(); // saves this change immediately, so that a crash cannot undo it
    const bool hasPlayerCancelled = event.type == "canceled";
    if (hasPlayerCancelled) return endRunningOrder().onFailed("canceled"); // shows no message
    failRunningOrder(event.data["error"].text("declined"), "purchase_failed"_text);
    restoreTransactions(); // asks the store for earlier orders, because such an order may be the reason for the failure
}

// -- after the payment

void InAppPurchaseManger::restoreTransactions() {
    init();
    if (isAvailable() && instance().isStoreStarted_) callStore("restore");
}

void InAppPurchaseManger::onOrdersRestored(rt::Event& event) {
    unfinishedProducts_.clear(); // the new list replaces the old one, because another device may have finished some orders
    for (const rt::Value& order : std::as_const(event.data).items()) processOrder(order);
    // The player's new order was waiting for the store's list of unfinished orders. Send the new order now. But if an earlier
    // order for the same product is still unfinished, do not ask the player to pay again.
    const bool isNewOrderWaiting = runningOrder_ && !runningOrder_->isSent;
    if (isNewOrderWaiting && !unfinishedProducts_.contains(runningOrder_->productId)) sendOrderToStore();
}

// The store has reported an order. The game must credit the product to the buyer, and then tell the store that the order is
// finished. If this is not possible now, nothing is lost: the store reports unfinished orders again and again.
void InAppPurchaseManger::processOrder(const rt::Value& reported) {
    const PaidOrder order{reported["order_id"].text(), reported["product_id"].text(), reported["receipt"].text()};
    if (order.id.empty() || order.productId.empty())
        return Log::e("[InAppPurchaseManger] processOrder :: the store has reported an order without ids");
    unfinishedProducts_.insert(order.productId);
    if (!OrderBook::isStorageAvailable()) return; // the gold could not be saved
    if (OrderBook::isCredited(order.id))
        finish(order);
    else
        verify(order); // the next step, onVerified(), credits the product
}

// Lets our server check whether the order is paid. Then calls onVerified().
void InAppPurchaseManger::verify(const PaidOrder& order) {
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting)
        rt::timers().cancel(runningOrder_->timer); // the store has responded in time
    else if (!NetworkChecker::isOnline())
        return; // the game verifies the order when the connection is back

    const bool isServerChecking = ordersBeingVerified_.contains(order.id);
    if (isServerChecking) return;
    ordersBeingVerified_.insert(order.id);
    // If this request fails, onVerified() tells the waiting player that the product will arrive later.
    Verification::askServer(order, OrderBook::buyerOf(order.productId),
                            {this, [this, order](bool isConfirmed) { onVerified(order, isConfirmed); }});
}

// Called when our server has checked the payment of `order`, or has not responded (`isConfirmed` is then false).
void InAppPurchaseManger::onVerified(const PaidOrder& order, bool isConfirmed) {
    ordersBeingVerified_.erase(order.id);
    // Another player may have ordered the product. Find this out now, because credit() removes the buyer from the order book.
    const bool isOwnOrder = OrderBook::buyerOf(order.productId).isCurrentPlayer();
    const bool isCredited = isConfirmed && credit(order);
    if (isCredited)
        onCredited(order, isOwnOrder);
    else
        onNotCredited(order, isOwnOrder);
}

// Called when the buyer of an order has received the product. `isOwnOrder`: true if the current player is the buyer.
void InAppPurchaseManger::onCredited(const PaidOrder& order, bool isOwnOrder) {
    finish(order);
    if (!isPlayerWaitingFor(order.productId)) return;
    // The store handles only one order for a product at a time. So if the player's new order was already sent, it is `order`.
    const bool isNewOrder = runningOrder_->isSent;
    if (isNewOrder || isOwnOrder) return endRunningOrder().onPaid(order.productId); // the player has received the product
    sendOrderToStore(); // `order` belonged to another player on this device, and the new order had to wait for it
}

// Called when an order could not be credited yet. The game tries again later. `isOwnOrder`: true if the current player is the
// buyer.
void InAppPurchaseManger::onNotCredited(const PaidOrder& order, bool isOwnOrder) {
    unfinishedProducts_.insert(order.productId);
    if (isOwnOrder) return announceLateProduct(order);
    // Another player on this device is the buyer. Until they have received the product, the store accepts no new order for it.
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting) failRunningOrder("not confirmed", "bank_no_prices"_text); // shows "Try again later"
}

// Tells the player once that the product will arrive later.
void InAppPurchaseManger::announceLateProduct(const PaidOrder& order) {
    const bool doesPlayerKnow = announcedOrders_.contains(order.id);
    announcedOrders_.insert(order.id);
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting)
        failRunningOrder("not confirmed", "purchase_pending"_text); // shows the message, and ends the waiting
    else if (!doesPlayerKnow)
        showFailureMessage("purchase_pending"_text);
}

// Gives the product to the buyer: gold, or a spin of the wheel of fortune. Returns false if the caller must try again later.
bool InAppPurchaseManger::credit(const PaidOrder& order) {
    const OrderBook::Buyer buyer = OrderBook::buyerOf(order.productId);
    if (!canCredit(order.productId, buyer)) return false; // for example because the buyer's save is on another device
    {
        // Write both changes to the database together, so that no order is credited twice.
        const Connection::SaveTransaction together;
        const rt::Value delivery = OrderBook::deliveryOf(order.productId); // the product, and the promised amount of gold
        OrderBook::markCredited(order.id, order.productId);
        Connection::deliverProduct(delivery, buyer.network, buyer.accountId);
    }
    const bool isGold = Product::nameOf(order.productId) != Product::WHEEL;
    if (isGold && buyer.isCurrentPlayer()) {
        SoundManager::playSound(MSound::GOLD_ARRIVES);
        NotificationToaster::getInstance().show(LangManager::get("purchase_done"), NotificationToaster::CHECK_MARK,
                                                NotificationToaster::IfBusy::Replace);
    }
    return true;
}

// Tells the store that the order is finished, but only if the credited product is saved. The store does not report a finished
// order again.
void InAppPurchaseManger::finish(const PaidOrder& order) {
    if (!rt::stores().syncToDisk()) return;
    unfinishedProducts_.erase(order.productId);
    callStore("finish", rt::Value::list({order.id}));
}

// -- the order that the player is waiting for

bool InAppPurchaseManger::isPlayerWaitingFor(const std::string& productId) const {
    return runningOrder_ && runningOrder_->productId == productId;
}

InAppPurchaseManger::RunningOrder InAppPurchaseManger::endRunningOrder() {
    RunningOrder order = std::move(*runningOrder_);
    runningOrder_.reset();
    rt::timers().cancel(order.timer);
    LevelLoadingPanel::getInstance().releaseSpinner();
    return order;
}

void InAppPurchaseManger::failRunningOrder(const std::string& reason, const char* textKey) {
    Log::w("[InAppPurchaseManger] buy ::", runningOrder_->productId, reason);
    KontagentApiWrapperMobile::instance().trackError("payment", "PURSHASE_FAILED");
    showFailureMessage(textKey);
    endRunningOrder().onFailed(reason);
}

} // namespace hollyfen
