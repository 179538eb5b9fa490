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

// Sells products for real money through the device's app store. After the player has paid, our server verifies the payment, the
// game credits the product, and only then the game marks the order as finished at the store. Until then, the store includes the
// order in each list of unfinished orders, which the game requests at least once a minute. So the player receives each product
// exactly once, even if the game is interrupted at any of these steps.
//
// The game calls the functions below of the store module, `rt::device().billing`, with a list of arguments. The module answers
// with events on the game's thread, immediately or later:
// - start: sends "started" when the other functions can be used. The game repeats this call until then, even while the module is
//   still starting. If the connection to the store breaks later, the module must restore it.
// - products (arguments: product ids): sends "products", a list of records with `id`, `price` (a number) and `price_text` (the
//   price as shown to the player, such as "0,99 €").
// - restore: sends "restored", a list of all orders that are paid but not finished. The module must send an empty list too,
//   because each purchase waits for this event.
// - buy (argument: a product id): sends "purchased" with the order, or "canceled" or "failed" with `product_id` and, for the log,
//   `error`. The function may throw only if the player was not asked to pay.
// - finish (argument: an order id): sends no event. The store refuses a second order for a product until the first order is
//   finished.
//
// Product.h defines the product ids. An order is a record with `order_id`, which never changes, `product_id`, and `receipt`, a
// text with which our server checks the payment at the store. The module also reports orders whose payment is still pending. Our
// server rejects the receipt of a pending order, and the game tells the player that the purchase will arrive later.
class InAppPurchaseManger : public rt::Owner {
public:
    using Handler = std::function<void(const std::string&)>;

    static inline bool gotProductsFromStore = false;

    static bool isAvailable(); // true if there is a store and a server that verifies its receipts
    static void init();
    static void getProducts(); // requests the prices once per run; sends APP_PRODUCTS_LOADED when they arrive
    static void restoreTransactions();
    // The last price that the store has reported; `product` is a name, not an id.
    static std::optional<StorePrice> priceOf(const std::string& product);

    // `order`: a record with `itemName`. Exactly one handler is called: `paid` with the product's id, `failed` with the reason.
    static void buy(const rt::Value& order, Handler paid, Handler failed);
    static bool isOrdering() { return instance().running_.has_value(); }

private:
    struct Running { // the order that the player is waiting for
        std::string productId;
        OrderBook::Buyer buyer; // whoever pressed the button: another player may log in while the store module starts
        int gold;               // the amount shown when the player pressed the button: a sale may end before the payment
        Handler paid, failed;
        // None until the game has sent the order to the store. Then: the order book's previous entry for this product, or an
        // absent value if there was no such entry.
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

    bool started_ = false; // false: every request to the store calls `start` first
    std::optional<Running> running_;
    std::set<std::string> unfinished_; // ids of products that have a paid but unfinished order
    std::set<std::string> verifying_;  // ids of orders that our server is checking
    // Ids of orders for which the player has been told in this run that the purchase will arrive later.
    std::set<std::string> announced_;
};

} // namespace hollyfen
