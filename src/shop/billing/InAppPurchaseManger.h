#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "shop/billing/PaymentVerification.h"
#include "shop/billing/StorePrice.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

namespace hollyfen {

// Sells products for real money through the device's app store. A purchase has four steps:
// 1. The player pays at the store.
// 2. Our server verifies the payment.
// 3. The game credits the product to the player.
// 4. The game tells the store that the order is finished.
// After an interruption, the store reports the unfinished order again, and the game continues with the missing steps. It credits
// each order only once.
//
// The module `rt::device().billing` connects the game to the store. It dispatches its events on the game's thread:
//
//     function   arguments     events
//     start                    "started": the other functions can be used
//     products   product ids   "products": a list of records {id, price, price_text}
//     restore                  "restored": a list of all unfinished orders
//     buy        product id    "purchased": the order; "canceled" or "failed": a record {product_id, error}
//     finish     order id      no event
//
// An order is a record {order_id, product_id, receipt}. Our server checks the payment with the receipt. Until an order is
// finished, the store declines new orders for the same product.
//
// Rules for the module:
// - `start`: The game repeats this call until "started" arrives. Later, the module must reconnect to the store by itself.
// - `products`: `price` is a number. `price_text` is the price as the player sees it, for example "0,99 €".
// - `restore`: Send "restored" even if the list is empty, because the game waits for this event before it sends a new order.
// - `buy`: Do not throw an exception after the player was asked to pay. `error` is a text for the log and may be missing.
// - `buy` and `restore`: The events "purchased" and "restored" must also report orders whose payment is still pending. The game
//   then tells the player that the purchase will arrive later.
// - The id of an order must never change.
class InAppPurchaseManger : public rt::CallbackOwner {
public:
    using Handler = std::function<void(const std::string&)>;

    static inline bool gotProductsFromStore = false;

    // True if the device has an app store and the game can ask our server to verify payments. Otherwise purchases are not
    // possible.
    static bool isAvailable();
    static void startStoreModule();
    // Requests the prices from the store, unless they have already arrived in this run. Dispatches APP_PRODUCTS_LOADED when the
    // prices arrive.
    static void getProducts();
    // Requests the list of unfinished orders from the store. When the list arrives, the game tries to complete these orders.
    static void restoreTransactions();
    // Returns the last known price of a product, or no price if purchases are not possible. `product`: the product's name, not
    // its id.
    static std::optional<StorePrice> priceOf(const std::string& product);

    // `order` contains the product's name as `itemName`. Calls either `paid` with the id of the credited product, or `failed`
    // with a reason for the log.
    static void buy(const rt::Value& order, Handler paid, Handler failed);
    static bool isPurchaseRunning() { return instance().currentPurchase_.has_value(); }

private:
    struct CurrentPurchase { // the order that the player is waiting for
        std::string productId;
        OrderBook::Buyer buyer; // the player who has pressed the buy button; another player can log in before the payment
        int promisedGold;       // the gold that the player was promised; the pack's sale can end before the payment
        Handler onPaid, onFailed;
        bool isSent = false;              // true if the order was sent to the store
        OrderBook::Entry savedOrder = {}; // empty until the order is sent
        rt::TimerId timer = 0;
    };

    InAppPurchaseManger();
    static InAppPurchaseManger& instance();

    void onStoreStarted();
    void onProductsLoaded(rt::Event& event);
    void onOrdersRestored(rt::Event& event);
    void onOrderFailed(rt::Event& event);
    void onNetworkChanged();

    void askStoreForUnfinishedOrders(int waitsLeft);
    const char* problemWithPurchase() const;
    void sendOrderToStore();
    void letPlayerPay(const OrderBook::Entry& savedOrder);
    void onPaymentRequestFailed(const OrderBook::Entry& savedOrder);
    void processOrder(const rt::Value& reported);
    void verify(const PaidOrder& order);
    void onVerified(const PaidOrder& order, bool isConfirmed);
    void onCredited(const PaidOrder& order, bool isOwnOrder);
    void onNotCredited(const PaidOrder& order, bool isOwnOrder);
    void tellPlayerProductIsDelayed(const PaidOrder& order);
    bool giveProductToBuyer(const PaidOrder& order);
    void finish(const PaidOrder& order);
    bool isPlayerWaitingFor(const std::string& productId) const;
    bool isWaitingForPayment(const std::string& productId) const;
    CurrentPurchase endCurrentPurchase();
    void failCurrentPurchase(const std::string& reason, const char* textKey);

    bool isStoreStarted_ = false; // true if the store module has sent the event "started" in this run
    std::optional<CurrentPurchase> currentPurchase_;
    std::set<std::string> productsWithUnfinishedOrder_; // ids of products for which the store has reported an unfinished order
    std::set<std::string> ordersBeingVerified_;         // ids of orders that our server is checking
    // Ids of orders for which the player has already seen the message that the purchase will arrive later.
    std::set<std::string> announcedOrders_;
};

} // namespace hollyfen
