#include "data/ShopListItems.h"

#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"

#include <algorithm>
#include <array>

namespace hollyfen {

namespace {

template <std::size_t N>
bool contains(const std::array<int, N>& ids, int id) {
    return std::ranges::find(ids, id) != ids.end();
}

// Returns the first item for which `test` returns true. Returns null if there is no such item.
template <class Test>
ShopListItems::Item findItem(const std::vector<ShopListItems::Item>& items, Test test) {
    const auto found = std::ranges::find_if(items, test);
    return found == items.end() ? nullptr : *found;
}

std::vector<ShopListItems::Item> itemsOfType(const std::vector<ShopListItems::Item>& items, const char* type) {
    std::vector<ShopListItems::Item> found;
    for (const ShopListItems::Item& item : items)
        if (item->type() == type) found.push_back(item);
    return found;
}

} // namespace

const std::vector<int> ShopListItems::IMMEDIATE_USE_LIST{FIVE_MOVES, ADD_TIME};

ShopListItems& ShopListItems::getInstance() {
    static ShopListItems catalogue;
    return catalogue;
}

void ShopListItems::initList(const rt::Value& records) {
    items_.clear();
    boosters_.clear();
    for (const rt::Value& record : records.items()) items_.push_back(std::make_shared<Booster>(record));
    std::ranges::stable_sort(items_, {}, [](const Item& item) { return item->requiredLevel(); });
}

const std::vector<ShopListItems::Item>& ShopListItems::getListGameBooster() {
    if (boosters_.empty()) boosters_ = itemsOfType(items_, Booster::TYPE_BOOSTER);
    return boosters_;
}

std::vector<ShopListItems::Item> ShopListItems::getListGameAmulet() const { return itemsOfType(items_, Booster::TYPE_AMULET); }

// A booster is an item that the player uses during a level. Returns the boosters that the player has unlocked, but does not have
// at the moment.
std::vector<ShopListItems::Item> ShopListItems::getEmptyUnlockedBoosterList() {
    std::vector<Item> missing;
    for (const Item& item : getListGameBooster()) {
        const bool hasNone = UserBoosters::getCountById(item->numericId()) < 1;
        if (hasNone && isBoosterUnlocked(item->id)) missing.push_back(item);
    }
    return missing;
}

ShopListItems::Item ShopListItems::getBoosterById(std::string_view id) const {
    return findItem(items_, [id](const Item& item) { return item->id == id; });
}

ShopListItems::Item ShopListItems::getBoosterByName(std::string_view name) const {
    return findItem(items_, [name](const Item& item) { return item->name() == name; });
}

ShopListItems::Item ShopListItems::getBoosterByLevel(int level) const {
    return findItem(items_, [level](const Item& item) { return item->requiredLevel() == level; });
}

// Returns how many seconds after its purchase the item expires. In the special offer for the first purchase, this time can be
// different. `firstBuy`: true if the item was bought in this offer; false: find out whether the player can use the offer now.
int ShopListItems::getBoosterTimeById(std::string_view id, bool firstBuy) const {
    const Item item = getBoosterById(id);
    if (!item) return 0;
    const bool isSpecialOffer = firstBuy ? item->firstBuy().has_value() : item->isFirstBuyAndUseAndNotVipBeenUsed();
    return isSpecialOffer ? item->firstBuy()->expiresAfterSeconds : item->expiresAfterSeconds();
}

bool ShopListItems::isBoosterUnlocked(std::string_view id) const {
    const Item item = getBoosterById(id);
    return item && item->requiredLevel() <= Main::player.level();
}

std::vector<std::string> ShopListItems::getAvailableAmulets() const {
    std::vector<std::string> ids;
    for (const Item& amulet : getListGameAmulet())
        if (amulet->requiredLevel() <= Main::player.level()) ids.push_back(amulet->id);
    return ids;
}

bool ShopListItems::isBoosterIsAmuletWithTime(int id) {
    static constexpr std::array expiringItems{VIP_SUBSCRIPTION,      VIP_SUBSCRIPTION_NEW, AMULET_OF_TIME,
                                              AMULET_OF_DESTRUCTION, AMULET_OF_MOVEMENT,   AMULET_OF_SAINT_PUMPKIN,
                                              AMULET_OF_NEW_YEAR,    AMULET_FROZEN_HEART};
    return contains(expiringItems, id);
}

bool ShopListItems::isBoosterToAdd(int id) {
    static constexpr std::array freeBoosters{BOOST_LOCUST, BOOST_PLUS_1, BOOST_CAT, BOOST_PICK};
    return contains(freeBoosters, id);
}

bool ShopListItems::isBossDamage(int id) { return id == BOSS_DAMAGE_PLUS_1 || id == BOSS_DAMAGE_PLUS_2; }

bool ShopListItems::isValidShopItem(int id) const { return std::ranges::find(validShopItems_, id) != validShopItems_.end(); }

// Called when the shop opens. There are two VIP subscriptions, but the shop only sells one of them. This function puts the right
// one into the list of the shop's items. In spite of its name, it returns nothing.
void ShopListItems::isNeedNewVip() {
    // Remove both subscriptions from the list.
    for (const int id : {VIP_SUBSCRIPTION, VIP_SUBSCRIPTION_NEW})
        if (std::erase(validShopItems_, id) > 0) Log::i("VALID_SHOP_ITEMS delete:", id);

    // Add one of them. A setting from the game's configuration says which one.
    const bool sellsNewVip = SharedManager::getSetting("is_new_vip", "vip").boolean();
    if (sellsNewVip) {
        validShopItems_.push_back(VIP_SUBSCRIPTION_NEW);
        Log::i("VALID_SHOP_ITEMS add VIP_SUBSCRIPTION_NEW");
    } else {
        validShopItems_.push_back(VIP_SUBSCRIPTION);
        Log::i("VALID_SHOP_ITEMS add VIP_SUBSCRIPTION");
    }
}

} // namespace hollyfen
