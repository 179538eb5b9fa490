#include "shop/billing/OrderBook.h"

#include "base/SharedManager.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "shop/billing/Product.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char* storageName = "orders";

rt::Value storedOrders(const char* name) {
    if (!SharedManager::getSetting(storageName, name).isRecord())
        SharedManager::setSetting(storageName, name, rt::Value::record());
    return SharedManager::getSetting(storageName, name);
}

// Returns the last uncredited order for each product. Key: product id. Value: a record {network, owner, gold, declined}.
rt::Value uncreditedOrders() { return storedOrders("begun"); }
// Returns all credited orders. Key: order id. Value: product id.
rt::Value creditedOrders() { return storedOrders("credited"); }

} // namespace

OrderBook::Buyer OrderBook::Buyer::current() { return {PellSocApi::network(), Connection::ownerIdOfSave()}; }

// Returns true if the buyer of a product is the player who is playing now. Another player may have logged in since the purchase.
bool OrderBook::Buyer::isCurrentPlayer() const {
    // If the buyer's account is unknown, compare only the social network.
    const bool isAccountUnknown = accountId.empty(); // for example because the buyer's save had no owner yet
    return socialNetwork == PellSocApi::network() && (isAccountUnknown || accountId == Connection::ownerIdOfSave());
}

OrderBook::Entry OrderBook::addEntry(const std::string& productId, int gold) {
    const rt::Value replacedEntry = uncreditedOrders()[productId];
    const Buyer buyer = Buyer::current();
    uncreditedOrders().set(productId,
                           rt::Value::record({{"network", buyer.socialNetwork}, {"owner", buyer.accountId}, {"gold", gold}}));
    return {productId, replacedEntry};
}

void OrderBook::Entry::remove() const {
    if (previousEntry.exists())
        uncreditedOrders().set(productId, previousEntry);
    else
        uncreditedOrders().remove(productId);
}

void OrderBook::Entry::markDeclined() const {
    // The store declines a new order while an earlier order for the product is unfinished. So restore the entry of the earlier
    // order, so that its buyer receives the product.
    const bool isEarlierOrderUnfinished = previousEntry.exists() && !previousEntry["declined"].boolean();
    if (isEarlierOrderUnfinished) return remove();
    // The player may have paid, although the store has reported a failure. So mark the order as declined, but do not delete it.
    uncreditedOrders()[productId].set("declined", true);
}

OrderBook::Buyer OrderBook::buyerOf(const std::string& productId) {
    const rt::Value entry = uncreditedOrders()[productId];
    if (!entry["network"].isText()) return Buyer::current();
    const std::string network = entry["network"].text();
    // Older versions of the game stored the id of a logged-in buyer as `user_id`.
    const bool isOldEntry = !entry.has("owner") && network != PellSocApi::NO;
    return {network, entry[isOldEntry ? "user_id" : "owner"].text()};
}

rt::Value OrderBook::deliveryOf(const std::string& productId) {
    // Older versions of the game stored `bonus`, not `gold`.
    rt::Value delivery = PlayerSave::selectMembers(uncreditedOrders()[productId], {"gold", "bonus"});
    delivery.set("itemName", Product::nameOf(productId));
    return delivery;
}

// Called when a player's progress moves to another account, for example from a guest to the account of their first login. The
// player may have paid for products that have not arrived yet. From now on, the new account `to` gets these products instead of
// `from`.
void OrderBook::reassignOrders(const Buyer& from, const Buyer& to) {
    const rt::Value orders = uncreditedOrders(); // the stored orders themselves, not copies
    for (const auto& [productId, order] : orders.members()) {
        if (buyerOf(productId) != from) continue;
        // Change the buyer in the stored order. `order` is const, but `storedOrder` refers to the same data and can change it.
        // The game writes this change to the disk the next time it saves.
        rt::Value storedOrder = order;
        storedOrder.set("network", to.socialNetwork);
        storedOrder.set("owner", to.accountId);
    }
}

bool OrderBook::isStorageAvailable() {
    SharedManager::getStoreData(storageName);
    return rt::dataStores().loadErrorOf(storageName) != rt::DataStores::LoadError::Locked;
}

bool OrderBook::isCredited(const std::string& orderId) { return creditedOrders().has(orderId); }

void OrderBook::markCredited(const std::string& orderId, const std::string& productId) {
    creditedOrders().set(orderId, productId);
    uncreditedOrders().remove(productId);
}

} // namespace hollyfen
