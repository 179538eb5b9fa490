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

rt::Value begun() { return page("begun"); }       // key: product id; value: record with network, owner, gold and declined
rt::Value credited() { return page("credited"); } // key: order id; value: product id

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

// The product must keep an entry, because the player may have paid although the store has declined the order. The store also
// declines an order if an earlier order for the same product is unfinished. So the entry of the earlier order is restored, unless
// the store has declined the earlier order too.
void OrderBook::decline(const std::string& productId, const rt::Value& replaced) {
    if (replaced.exists() && !replaced["declined"].boolean()) return takeBack(productId, replaced);
    begun()[productId].set("declined", true);
}

OrderBook::Buyer OrderBook::buyerOf(const std::string& productId) {
    const rt::Value entry = begun()[productId];
    if (!entry["network"].isText()) return Buyer::present();
    const std::string network = entry["network"].text();
    const bool isOlder = !entry.has("owner") && network != PellSocApi::NO; // written by an older version of the game
    return {network, entry[isOlder ? "user_id" : "owner"].text()};
}

rt::Value OrderBook::promiseOf(const std::string& productId) {
    return SaveRecord::some(begun()[productId], {"gold", "bonus"}); // only older versions of the game wrote `bonus`
}

void OrderBook::handOver(const Buyer& from, const Buyer& to) {
    const rt::Value orders = begun();
    for (const auto& [product, order] : orders.members()) {
        if (buyerOf(product) != from) continue;
        rt::Value(order).set("network", to.network);
        rt::Value(order).set("owner", to.owner);
    }
}

bool OrderBook::isRead() {
    SharedManager::getStoreData(store);
    return rt::stores().lossOf(store) != rt::Stores::Loss::Locked;
}

bool OrderBook::isCredited(const std::string& orderId) { return credited().has(orderId); }

void OrderBook::markCredited(const std::string& orderId, const std::string& productId) {
    credited().set(orderId, productId);
    begun().remove(productId);
}

} // namespace hollyfen
