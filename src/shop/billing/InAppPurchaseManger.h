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
    enum class State { Off, Starting, Active };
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

    State state_ = State::Off;
    std::optional<Running> running_;
    std::set<std::string> unfinished_; // ids of products with an order that is paid
    std::set<std::string> verifying_;  // ids of orders
    std::set<std::string> announced_;  // likewise, of which he has read in this run that they will arrive
};

} // namespace hollyfen
