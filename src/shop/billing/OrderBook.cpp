#include "shop/billing/OrderBook.h"

#include "base/SharedManager.h"
#include "runtime/store/Stores.h"
#include "server/Connection.h"
#include "server/SaveRecord.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char* store = "orders";

rt::Value page(const char* name) {
    if (!SharedManager::getSetting(store, name).isRecord()) SharedManager::setSetting(store, name, rt::Value::record());
    return SharedManager::getSetting(store, name);
}

// Returns the last uncredited order for each product. Key: product id. Value: a record {network, owner, gold, declined}.
rt::Value begun() { return page("begun"); }
// Returns all credited orders. Key: order id. Value: product id.
rt::Value credited() { return page("credited"); }

} // namespace

OrderBook::Buyer OrderBook::Buyer::present() { return {PellSocApi::network(), Connection::ownerOf()}; }

bool OrderBook::Buyer::isPresent() const {
    return network == PellSocApi::network() && (owner.empty() || owner == Connection::ownerOf());
}

rt::Value OrderBook::begin(const std::string& productId, int gold) {
    const rt::Value replaced = begun()[productId];
    const Buyer buyer = Buyer::present();
    begun().set(productId, rt::Value::record({{"network", buyer.network}, {"owner", buyer.owner}, {"gold", gold}}));
    return replaced;
}

void OrderBook::takeBack(const std::string& productId, const rt::Value& replaced) {
    replaced.exists() ? begun().set(productId, replaced) : void(begun().remove(productId));
}

void OrderBook::decline(const std::string& productId, const rt::Value& replaced) {
    // The store declines a new order while an earlier order for the product is unfinished. So restore the earlier order, so that
    // its buyer receives the product.
    if (replaced.exists() && !replaced["declined"].boolean()) return takeBack(productId, replaced);
    // The player may have paid, although the store has reported a failure. So mark the order as declined, but do not delete it.
    begun()[productId].set("declined", true);
}

OrderBook::Buyer OrderBook::buyerOf(const std::string& productId) {
    const rt::Value entry = begun()[productId];
    if (!entry["network"].isText()) return Buyer::present();
    const std::string network = entry["network"].text();
    // Older versions of the game stored the id of a logged-in buyer as `user_id`.
    const bool isOlder = !entry.has("owner") && network != PellSocApi::NO;
    return {network, entry[isOlder ? "user_id" : "owner"].text()};
}

rt::Value OrderBook::promiseOf(const std::string& productId) {
    return SaveRecord::selectMembers(begun()[productId],
                                     {"gold", "bonus"}); // older versions of the game stored `bonus`, not `gold`
}

void OrderBook::reassignOrders(const Buyer& from, const Buyer& to) {
    const rt::Value orders = begun();
    for (const auto& [product, order] : orders.members()) {
        if (buyerOf(product) != from) continue;
        rt::Value(order).set("network", to.network);
        rt::Value(order).set("owner", to.owner);
    }
}

bool OrderBook::isRead() {
    SharedManager::getStoreData(store);
    return rt::stores().loadErrorOf(store) != rt::Stores::LoadError::Locked;
}

bool OrderBook::isCredited(const std::string& orderId) { return credited().has(orderId); }

void OrderBook::markCredited(const std::string& orderId, const std::string& productId) {
    credited().set(orderId, productId);
    begun().remove(productId);
}

} // namespace hollyfen
