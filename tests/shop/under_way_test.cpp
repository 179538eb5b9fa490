#include "shop/ShopTest.h"

#include "data/UserBoosters.h"
#include "level/Game.h"
#include "level/hud/GamePanel.h"
#include "server/Connection.h"

using namespace hollyfen;

namespace {

// A place where gold is spent: the buttons to press (the last one buys), the open windows, the price, and whether the player has
// received the item.
struct Sale {
    std::vector<std::string> way;
    const char* windows;
    int price;
    bool (*given)();

    friend std::ostream& operator<<(std::ostream& out, const Sale& sale) { return out << sale.way.front(); }
};

const Sale sales[] = {
    {{"panelLife/btnAdd", "buy_button"}, "NoMoreLivesDialog", 29, [] { return Main::player.life == 5; }},
    {{"10", "btnPlay", "damag2", "buy_button"},
     "SelectBossDamage PurchaseProofPopUp",
     19,
     [] { return Game::extraDamageToBoss == 2; }},
    {{"btnShop", "item_2/btnBuy", "buy_button"},
     "ShopDialog PurchaseProofPopUp",
     69,
     [] { return UserBoosters::getCountById(2) == 3; }},
    {{"11", "btnPlay", "pick", "buy_button"},
     "PurchaseProofPopUp",
     29,
     [] { return GamePanel::instance && GamePanel::instance->boosterIslelected; }},
};

struct PendingPurchase : ShopTest, testing::WithParamInterface<Sale> {
    void await(const std::string& button) { // the button may appear only after a level has loaded
        const auto answers = [&] {
            try {
                return driver.at(button), true;
            } catch (const drive::Refusal&) {
                return false;
            }
        };
        for (int tenth = 0; tenth < 150 && !answers(); ++tenth) driver.run(0.1);
        driver.run(1);
    }
};

} // namespace

TEST_P(PendingPurchase, KeepsItsWindowOpenAndIsPaidOnce) {
    const Sale& sale = GetParam();
    world::join(world, {.level = 12, .gold = 200});
    world::addLives(world::account(world, "fbm", "100000"), -2);
    startLoggedIn({.level = 12, .gold = 200});
    toMap();
    for (const std::string& button : sale.way) {
        await(button);
        if (&button != &sale.way.back()) driver.press(button);
    }
    ASSERT_EQ(windows(), sale.windows);

    world.set({world::Condition::Late, 7.5}, "game"); // longer than the timeout of a spinner
    const rt::Point buy = driver.at(sale.way.back());
    driver.tap(buy);
    for (int second = 0; second < 7; ++second) {
        driver.tap(buy);
        driver.key("back");
        driver.run(1);
        EXPECT_EQ(windows(), sale.windows);
    }
    world.set({world::Condition::Up}, "game");
    for (int tenth = 0; tenth < 50 && !sale.given(); ++tenth) driver.run(0.1);
    EXPECT_TRUE(sale.given());
    Connection::up();
    driver.run(5);
    EXPECT_EQ(Main::player.coins(), 200 - sale.price);
    EXPECT_EQ(me()["user"]["coins"].integer(), 200 - sale.price);
}

INSTANTIATE_TEST_SUITE_P(Sales, PendingPurchase, testing::ValuesIn(sales));
