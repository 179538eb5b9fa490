#include "shop/ShopTest.h"

#include "data/UserBoosters.h"
#include "level/Game.h"
#include "level/hud/GamePanel.h"
#include "server/Connection.h"

using namespace hollyfen;

namespace {

// A place in the game where the player can buy something for gold.
struct PurchaseCase {
    const char* name;
    std::vector<std::string> buttons; // the buttons that the player presses; the last button buys the item
    const char* windows;              // the windows that are open during the purchase
    int price;
    bool (*isReceived)(); // returns true if the player has received the item

    friend std::ostream& operator<<(std::ostream& out, const PurchaseCase& sale) { return out << sale.name; }
};

const PurchaseCase purchaseCases[] = {
    {"Lives", {"panelLife/btnAdd", "buy_button"}, "NoMoreLivesDialog", 29, [] { return Main::player.life == 5; }},
    {"BossDamage",
     {"10", "btnPlay", "damag2", "buy_button"},
     "SelectBossDamage PurchaseProofPopUp",
     19,
     [] { return Game::extraDamageToBoss == 2; }},
    {"BoosterInShop",
     {"btnShop", "item_2/btnBuy", "buy_button"},
     "ShopDialog PurchaseProofPopUp",
     69,
     [] { return UserBoosters::getCountById(2) == 3; }},
    {"BoosterInLevel",
     {"11", "btnPlay", "pick", "buy_button"},
     "PurchaseProofPopUp",
     29,
     [] { return GamePanel::instance && GamePanel::instance->boosterIslelected; }},
};

struct PendingPurchase : ShopTest, testing::WithParamInterface<PurchaseCase> {
    // Waits until the player can press the button, because a level may have to load first.
    void waitForButton(const std::string& button) {
        const auto answers = [&] {
            try {
                return driver.touchPoint(button), true;
            } catch (const drive::ActionError&) {
                return false;
            }
        };
        for (int tenth = 0; tenth < 150 && !answers(); ++tenth) driver.run(0.1);
        driver.run(1);
    }
};

} // namespace

TEST_P(PendingPurchase, KeepsItsWindowOpenAndIsChargedOnce) {
    const PurchaseCase& sale = GetParam();
    world::addPlayer(world, {.level = 12, .gold = 200});
    world::addLives(world::account(world, "fbm", "100000"), -2);
    startLoggedIn({.level = 12, .gold = 200});
    goToMap();
    for (const std::string& button : sale.buttons) {
        waitForButton(button);
        if (&button != &sale.buttons.back()) driver.press(button);
    }
    ASSERT_EQ(windowNames(), sale.windows);

    // The game server responds after 7.5 seconds. Other spinners disappear after 7 seconds, but the spinner of a purchase must
    // stay.
    world.setServerCondition({world::Condition::Late, 7.5}, "game");
    const rt::Point buy = driver.touchPoint(sale.buttons.back());
    driver.tap(buy);
    for (int second = 0; second < 7; ++second) {
        driver.tap(buy);
        driver.pressKey("back");
        driver.run(1);
        EXPECT_EQ(windowNames(), sale.windows);
    }
    world.setServerCondition({world::Condition::Up}, "game");
    for (int tenth = 0; tenth < 50 && !sale.isReceived(); ++tenth) driver.run(0.1);
    EXPECT_TRUE(sale.isReceived());
    Connection::syncPlayerData();
    driver.run(5);
    EXPECT_EQ(Main::player.coins(), 200 - sale.price);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 200 - sale.price);
}

INSTANTIATE_TEST_SUITE_P(Sales, PendingPurchase, testing::ValuesIn(purchaseCases));
