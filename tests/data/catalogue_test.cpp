#include "data/EmbeddedData.h"

#include "base/SharedManager.h"
#include "data/Actions.h"
#include "data/UserBoosters.h"
#include "runtime/anim/Time.h"

using namespace hollyfen;
using rt::Value;
using ShopCatalogueTest = EmbeddedData;

TEST_F(ShopCatalogueTest, SalePriceOverridesFirstPurchaseDiscount) {
    const Value first = Value::record({{"price", 99}, {"expires", 1209600}});
    const Booster vip(Value::record({{"id", "110"}, {"price", "299"}, {"first_buy", first}, {"expires", 2592000}}));
    const Booster sale(Value::record(
        {{"id", "3"}, {"price", 59}, {"count", 1}, {"discount_price", 20}, {"discount_count", 4}, {"first_buy", first}}));
    Main::player.first_vip_duration = 10;
    EXPECT_EQ(vip.getPrice(), 99);
    EXPECT_EQ(sale.getPrice(), 20);
    EXPECT_EQ(sale.getCount(), 4);
    Main::player.first_vip = 1;
    EXPECT_EQ(vip.getPrice(), 299);
    Main::player = {};
    EXPECT_EQ(vip.getPrice(), 299);
}

TEST_F(ShopCatalogueTest, BoosterDurationsComeFromTheCatalogue) {
    ShopListItems& items = ShopListItems::getInstance();
    // The duration in the catalogue does not fit into 32 bits, so the game uses only its lowest 32 bits.
    EXPECT_EQ(items.getBoosterTimeById("101"), 1560937508);
    EXPECT_EQ(items.getBoosterTimeById("110"), 2592000);
    EXPECT_EQ(items.getBoosterTimeById("110", true), 1209600);
    EXPECT_EQ(items.getBoosterTimeById("106", true), 604800); // this item has no offer for the first purchase
    EXPECT_EQ(items.getBoosterTimeById("999"), 0);
}

TEST_F(ShopCatalogueTest, NamesOfTextureAtlasesCannotContainPaths) {
    for (const char* name : {"../save", "a/b", "a\\b"})
        EXPECT_EQ(Booster(Value::record({{"texture_atlas", name}})).atlasName, "") << "this name must be rejected: " << name;
    EXPECT_EQ(ShopListItems::getInstance().getBoosterByName("pick")->atlasName, "AtlasBoosterPick_new");
}

TEST_F(ShopCatalogueTest, BoostersUnlockAtTheirLevels) {
    ShopListItems& items = ShopListItems::getInstance();
    for (const auto& [level, name] : {std::pair{3, "pick"}, {5, "locust"}, {8, "plus1"}, {9, "cat"}, {17, "amuletOfLife"}})
        EXPECT_EQ(items.getBoosterByLevel(level)->name(), name);
    for (int level = 1; level <= Main::MAX_LVL_AVAILABLE; ++level) {
        const auto item = items.getBoosterByLevel(level);
        EXPECT_FALSE(item && item->outOfDate()) << "level " << level << " unlocks an item that is no longer sold";
    }
    Main::player.setLevel(5);
    EXPECT_TRUE(items.isBoosterUnlocked("3"));
    EXPECT_FALSE(items.isBoosterUnlocked("4"));
}

TEST_F(ShopCatalogueTest, OnlyOneVipSubscriptionIsForSale) {
    ShopListItems& items = ShopListItems::getInstance();
    for (const bool isNew : {true, false, true}) {
        SharedManager::setSetting("is_new_vip", "vip", isNew);
        items.isNeedNewVip();
        EXPECT_EQ(items.isValidShopItem(115), isNew);
        EXPECT_EQ(items.isValidShopItem(110), !isNew);
    }
}

TEST_F(ShopCatalogueTest, ExpiredOffersAndOwnedAmuletsAreHidden) {
    Main::player.setLevel(30);
    UserBoosters::setList(Value::list({Value::record({{"booster_id", 106}, {"count", 1}, {"days", 7200}})}));
    const Value amulet = Value::record({{"id", "106"}, {"type", "amulet"}}),
                cat = Value::record({{"id", "5"}, {"type", "booster"}});
    const auto offer = [](Value goods, double secondsLeft) {
        Actions::setActions(
            Value::list({Value::record({{"boosters", std::move(goods)}, {"end_date", rt::wallClock() + secondsLeft}})}));
        return Actions::getActionsGoods().size();
    };
    EXPECT_EQ(offer(Value::list({amulet}), 60), 0u);
    EXPECT_EQ(offer(Value::list({amulet, cat}), 60), 1u);
    EXPECT_EQ(offer(Value::list({cat}), -60), 0u);
    Main::player.first_vip_duration = 10;
    EXPECT_EQ(offer(Value::list({cat, Value::record({{"id", "110"}, {"type", "vip"}})}), 60), 0u);
}
