#pragma once

#include "data/Booster.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The catalogue of all items that the player can buy with gold.
class ShopListItems {
public:
    static constexpr int FIVE_MOVES = 1;
    static constexpr int BOOST_PICK = 2;
    static constexpr int BOOST_LOCUST = 3;
    static constexpr int BOOST_PLUS_1 = 4;
    static constexpr int BOOST_CAT = 5;
    static constexpr int SEEDS = 11;
    static constexpr int LIFE = 100;
    static constexpr int AMULET_OF_LIFE = 101;
    static constexpr int LOCATION = 102;
    static constexpr int BOSS_DAMAGE_PLUS_1 = 103;
    static constexpr int BOSS_DAMAGE_PLUS_2 = 104;
    static constexpr int ADD_TIME = 105;
    static constexpr int AMULET_OF_TIME = 106;
    static constexpr int AMULET_OF_DESTRUCTION = 107;
    static constexpr int AMULET_OF_MOVEMENT = 108;
    static constexpr int AMULET_OF_SAINT_PUMPKIN = 109;
    static constexpr int VIP_SUBSCRIPTION = 110;
    static constexpr int AMULET_OF_NEW_YEAR = 111;
    static constexpr int AMULET_FROZEN_HEART = 112;
    static constexpr int VIP_SUBSCRIPTION_1_DAY = 113;
    // The booster "hand" has the same id as the subscription for one day. If the player owns an item with this id, the item is
    // the subscription.
    static constexpr int BOOST_HAND = 113;
    static constexpr int VIP_SUBSCRIPTION_7_DAY = 114;
    static constexpr int VIP_SUBSCRIPTION_NEW = 115;
    static const std::vector<int> IMMEDIATE_USE_LIST; // items that are used as soon as they are bought

    using Item = std::shared_ptr<Booster>;

    static ShopListItems& getInstance();

    void initList(const rt::Value& records);
    const std::vector<Item>& getListItems() const { return items_; } // sorted by the level that unlocks the item
    const std::vector<Item>& getListGameBooster();
    std::vector<Item> getListGameAmulet() const;
    std::vector<Item> getEmptyUnlockedBoosterList();

    // These functions return null if there is no such item.
    Item getBoosterById(std::string_view id) const;
    Item getBoosterById(int id) const { return getBoosterById(std::to_string(id)); }
    Item getBoosterByName(std::string_view name) const;
    Item getBoosterByLevel(int level) const; // returns the item that the player unlocks at this level

    // Returns how many seconds after its purchase the item expires. This time can be different in the special offer for the first
    // purchase. `firstBuy`: true if the item was bought in this offer. If `firstBuy` is false, the function itself checks whether
    // the player can use the offer now.
    int getBoosterTimeById(std::string_view id, bool firstBuy = false) const;
    bool isBoosterUnlocked(std::string_view id) const;
    std::vector<std::string> getAvailableAmulets() const;

    static bool isBoosterIsAmuletWithTime(int id); // returns true if the item expires after some time
    static bool isBoosterToAdd(int id); // returns true if the player gets one booster of this kind for free when they unlock it
    static bool isBossDamage(int id);
    bool isValidShopItem(int id) const;
    void isNeedNewVip(); // selects which of the two VIP subscriptions the shop offers
    void chooseVipSubscriptionToSell() { isNeedNewVip(); }

private:
    ShopListItems() = default;

    std::vector<Item> items_, boosters_;
    std::vector<int> validShopItems_{AMULET_OF_TIME,      AMULET_OF_DESTRUCTION, AMULET_OF_MOVEMENT, AMULET_OF_LIFE,
                                     AMULET_FROZEN_HEART, BOOST_LOCUST,          BOOST_PLUS_1,       BOOST_CAT,
                                     BOOST_PICK};
};

} // namespace hollyfen
