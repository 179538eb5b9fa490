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

// The device's store, where gold is bought for money. An order is paid, verified by our server, credited, and only then finished
// at the store. Until that the store reports it again whenever it is asked, once a minute at least. So wherever this road is cut
// off, the player gets what he has paid for, and gets it once.
//
// The store's module, `rt::device().billing`, is called by these names with a list of arguments, and reports by events, on the
// game's thread, at once or later:
// - start: "started", once the store can be asked the rest. The game calls it again until then, also while it is still starting.
//   A connection that breaks later is the module's to renew.
// - products, whose arguments are the ids: "products", a list of records with `id`, `price` (a number) and `price_text` (as
//   he reads it: "0,99 €").
// - restore: "restored", a list of all orders that are paid and not finished. Each purchase waits for it, so it comes empty too.
// - buy, with a product's id: "purchased" with the order, or "canceled" or "failed" with `product_id` and, for the log, `error`.
//   It throws only when the player was not asked to pay.
// - finish, with an order's id: nothing. Then the product can be bought again; before, the store refuses a second order of it.
// Product.h has the ids of the products. An order is a record with `order_id`, which never changes, `product_id`, and `receipt`,
// the text by which our server asks the store about the payment. One whose payment is still to be confirmed is reported and
// listed like the others: our server refuses its receipt until then, and the player reads that his purchase will arrive.
class InAppPurchaseManger : public rt::Owner {
public:
    using Handler = std::function<void(const std::string&)>;

    static inline bool gotProductsFromStore = false;

    static bool isAvailable(); // there is a store, and a server that verifies its receipts
    static void init();
    static void getProducts(); // once; ends with APP_PRODUCTS_LOADED
    static void restoreTransactions();
    static std::optional<StorePrice> priceOf(const std::string& product); // by its name; the last that the store has told

    // `order`: a record with `itemName`. Exactly one handler is called: `paid` with the product's id, `failed` with the reason.
    static void buy(const rt::Value& order, Handler paid, Handler failed);
    static bool isOrdering() { return instance().running_.has_value(); }

private:
    struct Running { // the order that the player waits for
        std::string productId;
        OrderBook::Buyer buyer; // when he tapped: another player may come while billing starts
        int gold;               // as he saw it then: the sale may end, too
        Handler paid, failed;
        std::optional<rt::Value> replaced = {}; // in the order book, from the moment that the store is asked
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

    bool started_ = false; // until then each question asks the store to start
    std::optional<Running> running_;
    std::set<std::string> unfinished_; // ids of products with an order that is paid
    std::set<std::string> verifying_;  // ids of orders
    std::set<std::string> announced_;  // likewise, of which he has read in this run that they will arrive
};

} // namespace hollyfen
