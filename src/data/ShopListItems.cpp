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

template <class Test>
ShopListItems::Item firstItem(const std::vector<ShopListItems::Item>& items, Test test) {
    const auto found = std::ranges::find_if(items, test);
    return found == items.end() ? nullptr : *found;
}

} // namespace

const std::vector<int> ShopListItems::IMMEDIATE_USE_LIST{FIVE_MOVES, ADD_TIME};

ShopListItems& ShopListItems::getInstance() {
    static ShopListItems catalogue;
    return catalogue;
}

void ShopListItems::initList(const rt::Value& records) {
    items_.clear();
    gameBoosters_.clear();
    for (const rt::Value& record : records.items()) items_.push_back(std::make_shared<Booster>(record));
    std::ranges::stable_sort(items_, {}, [](const Item& item) { return item->unlockLevel(); });
}

const std::vector<ShopListItems::Item>& ShopListItems::getListGameBooster() {
    if (gameBoosters_.empty())
        std::ranges::copy_if(items_, std::back_inserter(gameBoosters_),
                             [](const Item& item) { return item->type() == Booster::TYPE_BOOSTER; });
    return gameBoosters_;
}

std::vector<ShopListItems::Item> ShopListItems::getListGameAmulet() const {
    std::vector<Item> amulets;
    std::ranges::copy_if(items_, std::back_inserter(amulets),
                         [](const Item& item) { return item->type() == Booster::TYPE_AMULET; });
    return amulets;
}

std::vector<ShopListItems::Item> ShopListItems::getEmptyUnlockedBoosterList() {
    std::vector<Item> missing;
    std::ranges::copy_if(getListGameBooster(), std::back_inserter(missing), [this](const Item& item) {
        return isBoosterUnlocked(item->id) && UserBoosters::getCountById(rt::Value(item->id).integer()) < 1;
    });
    return missing;
}

ShopListItems::Item ShopListItems::getBoosterById(std::string_view id) const {
    return firstItem(items_, [id](const Item& item) { return item->id == id; });
}

ShopListItems::Item ShopListItems::getBoosterByName(std::string_view name) const {
    return firstItem(items_, [name](const Item& item) { return item->name() == name; });
}

ShopListItems::Item ShopListItems::getBoosterByLevel(int level) const {
    return firstItem(items_, [level](const Item& item) { return item->unlockLevel() == level; });
}

int ShopListItems::getBoosterTimeById(std::string_view id, bool firstBuy) const {
    const Item item = getBoosterById(id);
    if (!item) return 0;
    const bool offered = firstBuy ? item->firstBuy().has_value() : item->isFirstBuyAndUseAndNotVipBeenUsed();
    return offered ? item->firstBuy()->expiresAfterSeconds : item->expiresAfterSeconds();
}

bool ShopListItems::isBoosterUnlocked(std::string_view id) const {
    const Item item = getBoosterById(id);
    return item && item->unlockLevel() <= Main::player.level();
}

std::vector<std::string> ShopListItems::getAvailableAmulets() const {
    std::vector<std::string> ids;
    for (const Item& amulet : getListGameAmulet())
        if (amulet->unlockLevel() <= Main::player.level()) ids.push_back(amulet->id);
    return ids;
}

bool ShopListItems::isBoosterIsAmuletWithTime(int id) {
    static constexpr std::array timed{VIP_SUBSCRIPTION,   VIP_SUBSCRIPTION_NEW,    AMULET_OF_TIME,     AMULET_OF_DESTRUCTION,
                                      AMULET_OF_MOVEMENT, AMULET_OF_SAINT_PUMPKIN, AMULET_OF_NEW_YEAR, AMULET_FROZEN_HEART};
    return contains(timed, id);
}

bool ShopListItems::isBoosterToAdd(int id) {
    static constexpr std::array free{BOOST_LOCUST, BOOST_PLUS_1, BOOST_CAT, BOOST_PICK};
    return contains(free, id);
}

bool ShopListItems::isBossDamage(int id) { return id == BOSS_DAMAGE_PLUS_1 || id == BOSS_DAMAGE_PLUS_2; }

bool ShopListItems::isValidShopItem(int id) const { return std::ranges::find(validShopItems_, id) != validShopItems_.end(); }

void ShopListItems::isNeedNewVip() {
    std::erase_if(validShopItems_, [](int id) {
        const bool vip = id == VIP_SUBSCRIPTION || id == VIP_SUBSCRIPTION_NEW;
        if (vip) Log::i("VALID_SHOP_ITEMS delete:", id);
        return vip;
    });
    const bool isNew = SharedManager::getSetting("is_new_vip", "vip").boolean();
    validShopItems_.push_back(isNew ? VIP_SUBSCRIPTION_NEW : VIP_SUBSCRIPTION);
    Log::i(isNew ? "VALID_SHOP_ITEMS add VIP_SUBSCRIPTION_NEW" : "VALID_SHOP_ITEMS add VIP_SUBSCRIPTION");
}

} // namespace hollyfen
