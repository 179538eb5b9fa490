#include "data/Actions.h"

#include "base/Timestamp.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "notices/StartWindowsManager.h"

#include <algorithm>

namespace hollyfen {

namespace {

rt::Value sales = rt::Value::list();

// For some days, new players can buy the VIP subscription at a special price.
bool hasVipOfferForNewPlayers() { return Booster::useFirst(); }

// Returns true if the player can see this sale now. `action` is the record of a sale, which offers one or more items at a special
// price.
bool canShowSale(const rt::Value& action) {
    const bool hasEnded = action["end_date"].number() <= Timestamp::serverTime();
    if (hasEnded) return false;

    // The player must be able to buy at least one of the items. showInAction() returns false for an item that is still locked,
    // and for an amulet that the player already has.
    const rt::Value items = action["boosters"];
    if (std::ranges::none_of(items.items(), &Actions::showInAction)) return false;

    // In their first days, new players can buy the VIP subscription at an even better price. Do not show them sales that also
    // contain this subscription.
    const auto isVip = [](const rt::Value& item) { return item["id"].integer() == ShopListItems::VIP_SUBSCRIPTION; };
    const bool isVipSale = std::ranges::any_of(items.items(), isVip);
    return !isVipSale || !hasVipOfferForNewPlayers();
}

// Creates a shop item from `item`, which is one of the items in a sale. `action` is the record of the sale. If the price or the
// count is missing in `item`, uses the normal value from the catalogue.
std::shared_ptr<Booster> createSaleItem(const rt::Value& item, const rt::Value& action) {
    const auto catalogueItem = ShopListItems::getInstance().getBoosterById(item["id"].text());
    rt::Value record = item.copy();
    if (record["price"].integer() <= 0) record.set("price", catalogueItem->getOld());
    if (record["count"].integer() <= 0) record.set("count", catalogueItem->getCount());
    record.set("end_date", action["end_date"]);
    return std::make_shared<Booster>(record);
}

} // namespace

void Actions::setActions(const rt::Value& list) { sales = list; }

bool Actions::showInAction(const rt::Value& item) {
    const bool isAmulet = item["type"].text() == Booster::TYPE_AMULET;
    if (isAmulet && UserBoosters::getCountById(item["id"].integer()) > 0) return false; // the player already has the amulet
    return ShopListItems::getInstance().isBoosterUnlocked(item["id"].text());
}

// Called when the shop opens. Returns all items that the player can buy at a special price now. An "action" is a sale, which
// can contain several items.
std::vector<std::shared_ptr<Booster>> Actions::getActionsGoods() {
    std::vector<std::shared_ptr<Booster>> goods;
    for (const rt::Value& action : std::as_const(sales).items()) {
        if (!canShowSale(action)) continue;

        // Add the items of this sale, except for locked items and for amulets that the player already has.
        const rt::Value items = action["boosters"];
        for (const rt::Value& item : items.items())
            if (showInAction(item)) goods.push_back(createSaleItem(item, action));
    }
    return goods;
}

void Actions::checkActions() {
    for (const rt::Value& action : std::as_const(sales).items())
        if (canShowSale(action)) StartWindowsManager::instance().add_to_show("ActionDialog");
}

} // namespace hollyfen
