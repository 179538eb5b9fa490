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
#include "runtime/store/DataStores.h"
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
constexpr double secondsBetweenOrderChecks = 60;                   // seconds
// Name of the setting with the latest prices from the store: a record {price, price_text} for each product name.
constexpr const char* pricesKey = "items";

rt::devices::NativeModule& storeModule() { return *rt::device().billing; }

bool callStore(const char* function, const rt::Value& arguments = rt::Value::list()) {
    return rt::runGuarded("a call to the store", [&] { storeModule().call(function, arguments); });
}

rt::Value productIds() {
    const rt::Value packs = SeedPacksList::getList(), offers = SeedPacksList::getActionsList();
    rt::Value ids = rt::Value::list();
    for (const rt::Value& pack : packs.items()) ids.push(Product::idOf(Product::packName(pack)));
    for (const rt::Value& offer : offers.items()) ids.push(Product::idOf(Product::dayOfferName(offer)));
    ids.push(Product::idOf(Product::WHEEL));
    return ids;
}

// Called before the game gives a paid product to its buyer. Returns true if this is possible now. Otherwise, the game tries again
// later.
bool canCredit(const std::string& productId, const OrderBook::Buyer& buyer) {
    // The game must know the product. At the store, its id is the product's name with a prefix in front.
    const std::string product = Product::nameOf(productId);
    const bool isProductOfThisGame = productId == Product::idOf(product);
    if (!isProductOfThisGame || !Connection::canDeliverProduct(product)) return false;

    // The buyer's save must be on this device. Otherwise, the order stays unfinished until the buyer plays here again.
    if (!Connection::findAccountSave(buyer.socialNetwork, buyer.accountId).exists()) return false;

    // The device must be able to save data. Otherwise, the game would forget that the buyer has got the product, and would give
    // it to them again at the next start.
    const bool canSaveData = rt::dataStores().syncToDisk();
    return canSaveData;
}

} // namespace

// Called when the game needs the store for the first time. A module connects the game to the device's app store. It reports
// everything as an event, so listen for these events.
InAppPurchaseManger::InAppPurchaseManger() {
    // The module is ready, or it has sent the prices or the list of unfinished orders.
    storeModule().on("started", this, &InAppPurchaseManger::onStoreStarted);
    storeModule().on("products", this, &InAppPurchaseManger::onProductsLoaded);
    storeModule().on("restored", this, &InAppPurchaseManger::onOrdersRestored);

    // The player has paid, has cancelled the payment, or the payment has failed.
    storeModule().on("purchased", this, [this](rt::Event& event) { processOrder(event.data); });
    storeModule().on("canceled", this, &InAppPurchaseManger::onOrderFailed);
    storeModule().on("failed", this, &InAppPurchaseManger::onOrderFailed);

    // The internet connection is lost or back.
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &InAppPurchaseManger::onNetworkChanged);

    // Once a minute, try again to start the module and to complete unfinished orders. No event reports that the store or our
    // server has become available.
    rt::clock().everySeconds(secondsBetweenOrderChecks, this, [this] {
        if (!isStoreStarted_ || !productsWithUnfinishedOrder_.empty()) restoreTransactions();
    });
}

InAppPurchaseManger& InAppPurchaseManger::instance() {
    static auto& manager = *new InAppPurchaseManger;
    return manager;
}

// -- the store module and the prices

bool InAppPurchaseManger::isAvailable() { return storeModule().supported() && PaymentVerification::isPossible(); }

void InAppPurchaseManger::startStoreModule() {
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
    startStoreModule();
    if (isAvailable() && instance().isStoreStarted_ && !gotProductsFromStore) callStore("products", productIds());
}

// Called when the store has sent its prices. Stores them, so that the game can show them.
void InAppPurchaseManger::onProductsLoaded(rt::Event& event) {
    // Collect all products that have a price.
    rt::Value prices = rt::Value::record();
    for (const rt::Value& product : std::as_const(event.data).items()) {
        const bool hasPrice = product["price"].number() > 0 && !product["price_text"].text().empty();
        if (hasPrice) prices.set(Product::nameOf(product["id"].text()), product);
    }

    // There is nothing to do if the store has sent no prices, or if the game already has them.
    if (prices.empty() || gotProductsFromStore) return;

    // Store the prices, and tell the open windows that they can show them.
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

// Called when the player wants to buy a product for real money: a pack of gold, or a spin of the wheel of fortune. `order`
// contains the product's name. Calls `paid` when the player has received the product, or `failed` if they do not receive it now.
//
// This function only starts the order. It continues in these steps:
// 1. The store sends the list of its unfinished orders. onOrdersRestored() receives this list.
// 2. sendOrderToStore() sends the new order, and the store asks the player to pay.
// 3. When the player has paid, processOrder() gives them the product.
void InAppPurchaseManger::buy(const rt::Value& order, Handler paid, Handler failed) {
    // The player can buy only one product at a time.
    InAppPurchaseManger& manager = instance();
    if (manager.currentPurchase_) return failed("another order is running");

    // Store who buys the product, and how much gold they get. Both could change before the payment: another player may log in, or
    // a sale may end.
    const std::string product = order["itemName"].text();
    manager.currentPurchase_ = {Product::idOf(product), OrderBook::Buyer::current(), Connection::goldInProduct(product),
                                std::move(paid), std::move(failed)};

    // Show a spinner. endCurrentPurchase() hides it when the order has ended.
    LevelLoadingPanel::getInstance().keepSpinnerVisible();
    if (!isAvailable()) return manager.failCurrentPurchase("not supported", "bank_no_store"_text); // no store

    // Ask the store for its unfinished orders. The player may already have paid for this product, for example before the game was
    // closed. They must not pay twice.
    manager.askStoreForUnfinishedOrders(maxStoreRetries);
}

// Requests the list of unfinished orders from the store. When the list arrives, onOrdersRestored() sends the new order. Do not
// send it earlier: the class OrderBook stores only one buyer for each product, so the new order would overwrite the buyer of an
// unfinished order.
void InAppPurchaseManger::askStoreForUnfinishedOrders(int waitsLeft) {
    if (waitsLeft == 0) return failCurrentPurchase("the store has not sent its unfinished orders", "bank_no_prices"_text);
    currentPurchase_->timer =
        rt::timers().afterMilliseconds(storeRetryDelay, this, [this, waitsLeft] { askStoreForUnfinishedOrders(waitsLeft - 1); });
    restoreTransactions();
}

// Returns the reason why the current order must not be sent to the store, or null if there is none.
const char* InAppPurchaseManger::problemWithPurchase() const {
    const std::string product = Product::nameOf(currentPurchase_->productId);
    if (!currentPurchase_->buyer.isCurrentPlayer()) return "another player has logged in";
    if (!priceOf(product) || !Connection::canDeliverProduct(product)) return "unknown product";
    if (product == Product::WHEEL && WheelOfFortuneManager::haveFailedTry()) return "the player has an unused spin of the wheel";
    return nullptr;
}

// Sends the player's order to the store. Called as soon as it is certain that the store has no unfinished order for the same
// product.
void InAppPurchaseManger::sendOrderToStore() {
    rt::timers().cancel(currentPurchase_->timer); // this timer has repeated the request for the unfinished orders

    // Check the order again. For example, another player may have logged in since the player has pressed the buy button.
    if (const char* const problem = problemWithPurchase()) return failCurrentPurchase(problem, "purchase_failed"_text);

    // Write the order to the disk before the player can pay. If the game is closed during the payment, it still knows who has
    // paid: addEntry() also stores the current player as the buyer.
    const OrderBook::Entry savedOrder = OrderBook::addEntry(currentPurchase_->productId, currentPurchase_->promisedGold);
    const bool isOrderSaved = rt::dataStores().syncToDisk();
    if (isOrderSaved) return letPlayerPay(savedOrder);

    // The order could not be written to the disk. So the player must not pay.
    savedOrder.remove();
    failCurrentPurchase("the order could not be saved", "purchase_failed"_text);
}

// Called when the player's order is saved on this device. Asks the store to show its payment window. The store reports the result
// as an event, which can arrive even before this function has ended.
void InAppPurchaseManger::letPlayerPay(const OrderBook::Entry& savedOrder) {
    currentPurchase_->savedOrder = savedOrder;
    currentPurchase_->isSent = true; // from now on, the store can report a result

    // After two minutes without a result, the player need not wait any longer. They can still pay after that. The game then gives
    // them the product as soon as the store reports the payment.
    currentPurchase_->timer = rt::timers().afterMilliseconds(
        paymentTimeout, this, [this] { failCurrentPurchase("the store does not respond", "bank_no_prices"_text); });

    const bool hasCallSucceeded = callStore("buy", rt::Value::list({savedOrder.productId}));
    if (!hasCallSucceeded) onPaymentRequestFailed(savedOrder);
}

// Called when the request for the payment has failed. Ends the order, and removes the saved order from this device.
void InAppPurchaseManger::onPaymentRequestFailed(const OrderBook::Entry& savedOrder) {
    const bool hasOrderEnded = !isPlayerWaitingFor(savedOrder.productId);
    if (hasOrderEnded) return; // the store has already reported a result for this order

    savedOrder.remove();
    rt::dataStores().syncToDisk(); // saves this change immediately, so that a crash cannot undo it
    failCurrentPurchase("the request to the store has failed", "purchase_failed"_text);
}

// Returns true if the store has asked the player to pay for this product, and has not reported a payment yet.
bool InAppPurchaseManger::isWaitingForPayment(const std::string& productId) const {
    const bool wasOrderSent = isPlayerWaitingFor(productId) && currentPurchase_->isSent;
    const bool isPaymentReported = productsWithUnfinishedOrder_.contains(productId);
    return wasOrderSent && !isPaymentReported;
}

// Called when the player has cancelled the payment, or when the store has declined the order.
void InAppPurchaseManger::onOrderFailed(rt::Event& event) {
    // Ignore the event if the game is not waiting for this payment any more.
    const std::string productId = event.data["product_id"].text();
    if (!isWaitingForPayment(productId)) return;

    // Mark the saved order as cancelled or declined.
    currentPurchase_->savedOrder.markDeclined();
    rt::dataStores().syncToDisk(); // saves this change immediately, so that a crash cannot undo it

    // If the player has cancelled the payment, end the order without a message.
    const bool hasPlayerCancelled = event.type == "canceled";
    if (hasPlayerCancelled) return endCurrentPurchase().onFailed("canceled");

    // Otherwise, show a message and end the order. The reason may be an earlier order for the same product that is still
    // unfinished. So ask the store for all unfinished orders, and complete them.
    failCurrentPurchase(event.data["error"].text("declined"), "purchase_failed"_text);
    restoreTransactions();
}

// -- after the payment

void InAppPurchaseManger::restoreTransactions() {
    startStoreModule();
    if (isAvailable() && instance().isStoreStarted_) callStore("restore");
}

// Called when the store has sent the list of its unfinished orders, for example an order that was interrupted after the payment.
// Tries to complete these orders. Then, if the player has just ordered a product, lets them pay for it.
void InAppPurchaseManger::onOrdersRestored(rt::Event& event) {
    // Complete the orders. If this needs more time, processOrder() adds the product to `productsWithUnfinishedOrder_`.
    productsWithUnfinishedOrder_.clear();
    for (const rt::Value& order : std::as_const(event.data).items()) processOrder(order);

    // Find out whether the player has just ordered a product.
    const bool hasNewOrder = currentPurchase_ && !currentPurchase_->isSent; // false if the player is already paying
    if (!hasNewOrder) return;

    // Let the player pay, unless an earlier order for the same product is unfinished. They must not pay twice.
    const bool mayHavePaidAlready = productsWithUnfinishedOrder_.contains(currentPurchase_->productId);
    if (!mayHavePaidAlready) sendOrderToStore();
}

// Called when the store has reported an order that is not finished yet. The game must give the product to the buyer, and then
// tell the store that the order is finished. If this is not possible now, nothing is lost, because the store reports unfinished
// orders again and again.
void InAppPurchaseManger::processOrder(const rt::Value& reported) {
    // Read the order. The receipt proves the payment.
    const PaidOrder order{reported["order_id"].text(), reported["product_id"].text(), reported["receipt"].text()};
    if (order.id.empty() || order.productId.empty())
        return Log::e("[InAppPurchaseManger] processOrder :: the store has reported an order without ids");

    // The order is unfinished until finish() has told the store otherwise.
    productsWithUnfinishedOrder_.insert(order.productId);

    // If the game cannot save data now, wait until the store reports the order again.
    if (!OrderBook::isStorageAvailable()) return;

    // If the buyer has already got the product, only tell the store. Otherwise, check the payment first.
    if (OrderBook::isCredited(order.id))
        finish(order);
    else
        verify(order); // then calls onVerified(), which gives the product to the buyer
}

// Called when the store has reported an order whose buyer has not got the product yet. Asks our server whether the order is
// really paid. onVerified() gets the answer. There are three cases:
// - The player is waiting for the product: always asks the server. Without an internet connection, the request fails, and the
//   player is told that the product will arrive later.
// - Nobody is waiting, and there is an internet connection: asks the server.
// - Nobody is waiting, and there is no connection: does nothing. The store will report the order again.
void InAppPurchaseManger::verify(const PaidOrder& order) {
    // If the player is waiting, stop the timer that limits how long they wait for the store. The store has now responded.
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting)
        rt::timers().cancel(currentPurchase_->timer);
    else if (!NetworkChecker::isOnline())
        return; // nobody is waiting, and there is no connection

    // Do not ask again while the server is still checking this order.
    const bool isServerChecking = ordersBeingVerified_.contains(order.id);
    if (isServerChecking) return;
    ordersBeingVerified_.insert(order.id);

    // Ask the server.
    PaymentVerification::askServer(order, OrderBook::buyerOf(order.productId),
                                   {this, [this, order](bool isConfirmed) { onVerified(order, isConfirmed); }});
}

// Called when our server has checked whether `order` is paid. `isConfirmed` is true if it is paid. It is false if it is not paid,
// or if the server has not responded.
void InAppPurchaseManger::onVerified(const PaidOrder& order, bool isConfirmed) {
    ordersBeingVerified_.erase(order.id); // the server has finished its check

    // Find out whether the current player has ordered the product. This must happen before giveProductToBuyer(), which removes
    // the buyer from the order book.
    const bool isOwnOrder = OrderBook::buyerOf(order.productId).isCurrentPlayer();

    // If the order is paid, give the product to the buyer.
    const bool isCredited = isConfirmed && giveProductToBuyer(order);

    // Tell the store that the order is finished, or try again later. Also tell the player if they are waiting.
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
    const bool isNewOrder = currentPurchase_->isSent;
    if (isNewOrder || isOwnOrder) return endCurrentPurchase().onPaid(order.productId); // the player has received the product
    sendOrderToStore(); // `order` belonged to another player on this device, and the new order had to wait for it
}

// Called when an order could not be credited yet. The game tries again later. `isOwnOrder`: true if the current player is the
// buyer.
void InAppPurchaseManger::onNotCredited(const PaidOrder& order, bool isOwnOrder) {
    productsWithUnfinishedOrder_.insert(order.productId);
    if (isOwnOrder) return tellPlayerProductIsDelayed(order);
    // Another player on this device is the buyer. Until they have received the product, the store accepts no new order for it.
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting) failCurrentPurchase("not confirmed", "bank_no_prices"_text); // shows "Try again later"
}

// Called when the current player has ordered a product, but cannot get it yet. Tells them that the product will arrive later.
void InAppPurchaseManger::tellPlayerProductIsDelayed(const PaidOrder& order) {
    // The game tries several times to complete an order. Remember that the player has seen the message, so that it does not
    // appear each time.
    const bool doesPlayerKnow = announcedOrders_.contains(order.id);
    announcedOrders_.insert(order.id);

    // If the player is waiting for the product, always show the message, and end the waiting.
    const bool isPlayerWaiting = isPlayerWaitingFor(order.productId);
    if (isPlayerWaiting)
        failCurrentPurchase("not confirmed", "purchase_pending"_text);
    else if (!doesPlayerKnow)
        showFailureMessage("purchase_pending"_text);
}

// Called when an order is certainly paid. Gives the product to the buyer: gold, or a spin of the wheel of fortune. Returns false
// if this is not possible now.
bool InAppPurchaseManger::giveProductToBuyer(const PaidOrder& order) {
    // Find the buyer. This may be another player on this device. There is only one buyer for each product, because the store
    // accepts no new order for a product before the last one is finished.
    const OrderBook::Buyer buyer = OrderBook::buyerOf(order.productId);
    if (!canCredit(order.productId, buyer)) return false; // for example, the buyer's save is on another device

    {
        // Mark the order as credited, and add the product to the buyer's save. Write both changes to the disk in one step, so
        // that nobody gets a product twice.
        const Connection::SaveTransaction together;
        const rt::Value delivery = OrderBook::deliveryOf(order.productId); // the product, and the promised amount of gold
        OrderBook::markCredited(order.id, order.productId);
        Connection::deliverProduct(delivery, buyer.socialNetwork, buyer.accountId);
    }

    // If the current player has got gold, play a sound and show a message.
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
    if (!rt::dataStores().syncToDisk()) return;
    productsWithUnfinishedOrder_.erase(order.productId);
    callStore("finish", rt::Value::list({order.id}));
}

// -- the order that the player is waiting for

bool InAppPurchaseManger::isPlayerWaitingFor(const std::string& productId) const {
    return currentPurchase_ && currentPurchase_->productId == productId;
}

InAppPurchaseManger::CurrentPurchase InAppPurchaseManger::endCurrentPurchase() {
    CurrentPurchase order = std::move(*currentPurchase_);
    currentPurchase_.reset();
    rt::timers().cancel(order.timer);
    LevelLoadingPanel::getInstance().allowSpinnerToHide();
    return order;
}

void InAppPurchaseManger::failCurrentPurchase(const std::string& reason, const char* textKey) {
    Log::w("[InAppPurchaseManger] buy ::", currentPurchase_->productId, reason);
    KontagentApiWrapperMobile::instance().trackError("payment", "PURSHASE_FAILED");
    showFailureMessage(textKey);
    endCurrentPurchase().onFailed(reason);
}

} // namespace hollyfen
