#include "shop/ShopDialogMobile.h"

#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "runtime/anim/Time.h"
#include "runtime/anim/Timers.h"

#include <algorithm>
#include <tuple>

namespace hollyfen {
namespace {

rt::Value saleEntries = rt::Value::list();
rt::TimerId saleEndTimer = 0;

bool hasEnded(const rt::Value& entry) { return entry["date_to"].exists() && entry["date_to"].number() <= rt::wallClock(); }

bool isMalformed(const rt::Value& entry) { return entry["booster_id"].integer() <= 0 || entry["new_price"].integer(-1) < 0; }

// Returns the values by which the entries are sorted. The member `type` of an entry can be a number or a text.
auto sortKeyOf(const rt::Value& entry) {
    return std::tuple(entry["type"].number(), entry["type"].text(), entry["new_price"].number());
}

void dispatchChange() {
    if (saleEntries.empty()) rt::timers().cancel(saleEndTimer);
    Dispatchers::network().dispatch(NetworkEvent::UPDATE_SALES);
}

void removeEndedSales() {
    if (std::erase_if(saleEntries.items(), hasEnded) > 0) dispatchChange();
}

bool canPlayerBuy(const Booster& item) {
    if (!ShopListItems::getInstance().isBoosterUnlocked(item.id) || item.type() == Booster::TYPE_PURCHASE) return false;
    return item.type() == Booster::TYPE_BOOSTER || !UserBoosters::hasAmulet(item.id);
}

} // namespace

rt::Value ShopDialogMobile::sales() { return saleEntries; }

// Called when the server has sent the current sales of the shop. Each entry of `list` is an item with a lower price.
void ShopDialogMobile::setSales(const rt::Value& list) {
    // Replace the old sales.
    saleEntries = list.copy();
    std::erase_if(saleEntries.items(), isMalformed);

    // The server sends how many seconds each sale still lasts. Replace this number by the time when the sale ends.
    for (rt::Value& entry : saleEntries.items()) {
        const rt::Value secondsLeft = entry["date_to"];
        if (secondsLeft.exists()) entry.set("date_to", rt::wallClock() + secondsLeft.number());
    }
    std::erase_if(saleEntries.items(), hasEnded); // needs the new values of "date_to"

    // Sort the sales by type and then by price, in descending order.
    std::ranges::stable_sort(saleEntries.items(), std::greater(), sortKeyOf);

    // From now on, check every second whether a sale has ended.
    rt::timers().cancel(saleEndTimer);
    saleEndTimer = rt::timers().everyMilliseconds(1000, rt::permanentCallbackOwner(), removeEndedSales);

    dispatchChange(); // tells the map and the shop to show the new sales
}

rt::Value ShopDialogMobile::saleOf(const std::string& id) {
    rt::Value last;
    for (const rt::Value& entry : saleEntries.items())
        if (entry["booster_id"].text() == id) last = entry;
    return last;
}

int ShopDialogMobile::tryGetStockPriceFor(const std::string& id, int price) {
    const int salePrice = saleOf(id)["new_price"].integer();
    return salePrice != 0 ? salePrice : price;
}

// Returns the items that the player can now buy at a lower price.
std::vector<std::shared_ptr<Booster>> ShopDialogMobile::itemsOnSale() {
    std::vector<std::shared_ptr<Booster>> items;
    for (const rt::Value& entry : saleEntries.items()) { // the current sales, as the server has sent them
        const auto item = ShopListItems::getInstance().getBoosterById(entry["booster_id"].text());
        if (!item) continue;
        // An item can have several sales, but only one of them is valid. saleOf() returns the valid sale.
        const bool isValid = entry.isSameObject(saleOf(item->id));
        if (isValid && entry["new_price"].integer() > 0 && canPlayerBuy(*item)) items.push_back(item);
    }
    return items;
}

} // namespace hollyfen
