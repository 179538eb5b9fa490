#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "shop/billing/StorePrice.h"
#include "shop/billing/Verification.h"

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
// If the game is interrupted, the store reports the unfinished order again, and the game continues with the missing steps. The
// game remembers which orders it has credited, so the player receives each product exactly once.
//
// The game talks to the store through the module `rt::device().billing`. Each function of the module gets a list of arguments.
// The module answers with events on the game's thread, either immediately or later:
// - `start` sends the event "started" as soon as the other functions can be used. Until then, the game calls `start` repeatedly,
//   even while the module is still starting. If the module later loses its connection to the store, it must reconnect by itself.
// - `products` gets product ids and sends the event "products". Its data is a list of records with the members `id`, `price` (a
//   number) and `price_text` (the price as the player sees it, for example "0,99 €").
// - `restore` sends the event "restored". Its data is a list of all orders that are not finished. The module must also send this
//   event if the list is empty, because the game waits for this event before it sends a new order.
// - `buy` gets a product id and lets the player pay. It sends the event "purchased" with the order, or one of the events
//   "canceled" and "failed". The data of these two events contains `product_id` and may contain `error`, a text for the log.
//   `buy` must not throw an exception after the player was asked to pay.
// - `finish` gets the id of an order that was credited. It sends no event. Until an order is finished, the store declines new
//   orders for the same product.
//
// An order is a record with the members `order_id`, `product_id` (see Product.h) and `receipt`. The order id must never change.
// The receipt is a text with which our server checks the payment at the store. The module also reports orders whose payment is
// still pending. Our server does not confirm such an order yet, so the game tells the player that the purchase will arrive later.
class InAppPurchaseManger : public rt::Owner {
public:
    using Handler = std::function<void(const std::string&)>;

    static inline bool gotProductsFromStore = false;

    // True if the device has an app store and the game can ask our server to verify payments. Otherwise purchases are not
    // possible.
    static bool isAvailable();
    static void init();
    // Requests the prices from the store, unless they have already arrived in this run. Dispatches APP_PRODUCTS_LOADED when the
    // prices arrive.
    static void getProducts();
    // Requests the list of unfinished orders from the store, and continues with their missing steps.
    static void restoreTransactions();
    // Returns a product's price from the last price list that the store has sent, possibly in an earlier run. Returns no price if
    // the list does not contain the product, or if purchases are not possible. `product` is the product's name, not its id.
    static std::optional<StorePrice> priceOf(const std::string& product);

    // Buys a product for real money. `order` is a record whose member `itemName` contains the product's name. At the end, exactly
    // one of the two handlers is called: `paid` with the product's id after the product was credited, or `failed` with the reason
    // for the log. If the player pays only after `failed` was called, the product is still credited, but neither handler is
    // called again.
    static void buy(const rt::Value& order, Handler paid, Handler failed);
    static bool isOrdering() { return instance().running_.has_value(); }

private:
    struct Running { // the order that the player is waiting for
        std::string productId;
        OrderBook::Buyer buyer; // the player who has pressed the buy button; another player can log in before the payment
        int gold;               // the gold that the player was promised; the pack's sale can end before the payment
        Handler paid, failed;
        // The order book's previous entry for the same product, or an absent value if there was no such entry. The optional is
        // empty until the game sends the order to the store.
        std::optional<rt::Value> replaced = {};
        rt::TimerId timer = 0;
    };

    InAppPurchaseManger();
    static InAppPurchaseManger& instance();

    void onStarted();
    void onProducts(rt::Event& event);
    void onRestored(rt::Event& event);
    void onFailed(rt::Event& event);
    void onNetwork();

    void waitForBilling(int waitsLeft);
    void askStore();
    void takeUp(const rt::Value& reported);
    void onVerified(const PaidOrder& order, bool confirmed);
    bool credit(const PaidOrder& order);
    void finish(const PaidOrder& order);
    bool isAwaited(const std::string& productId) const;
    Running endOrder();
    void fail(const std::string& reason, const char* textKey);

    bool started_ = false; // true if the store module has sent the event "started" in this run
    std::optional<Running> running_;
    std::set<std::string> unfinished_; // ids of products for which the store has reported an unfinished order
    std::set<std::string> verifying_;  // ids of orders that our server is checking
    // Ids of orders for which the player has already seen the message that the purchase will arrive later.
    std::set<std::string> announced_;
};

} // namespace hollyfen
