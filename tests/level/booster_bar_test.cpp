#include "base/Dim.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/boosters/BoosterCursor.h"
#include "level/boosters/BoosterEffect.h"
#include "level/boosters/BoosterManager.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/GamePanel.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "play/WorldTest.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/CustomPopup.h"
#include "toolkit/windows/LevelLoadingPanel.h"

using namespace hollyfen;

namespace {

constexpr int pick = ShopListItems::BOOST_PICK, locust = ShopListItems::BOOST_LOCUST, plusOne = ShopListItems::BOOST_PLUS_1,
              cat = ShopListItems::BOOST_CAT;
constexpr const char *acceptButton = "boosterAcceptBtnPortr", *declineButton = "boosterDeclineBtnPortr";

struct BoosterBar : WorldTest {
    // Replaces all boosters of the player with two boosters of each listed kind, on the device and on the server.
    void setBoosters(std::initializer_list<int> boosters) {
        rt::Value list = rt::Value::list();
        for (const int id : boosters) list.push(rt::Value::record({{"booster_id", id}, {"count", 2}, {"days", -1}}));
        rt::Value save = Connection::load();
        save.set("user_boosters", list.copy());
        Connection::save(save);
        UserBoosters::setList(list.copy());
        if (!PellSocApi::isNO()) myAccount().set("user_boosters", list);
    }
    void openLevel(const std::string& pieces = fieldWithoutMatches, const rt::Value& more = {}) {
        openLevelOnScreen(driver, levelRecord(pieces, more));
        waitForTurn();
        world.forgetRequests();
    }
    void waitForTurn() {
        for (int tenths = 0; tenths < 200 && !levelPlayer.isOpen(); ++tenths) driver.run(0.1);
        ASSERT_TRUE(levelPlayer.isOpen());
    }
    void chooseBooster(const std::string& name) {
        driver.press("panelBoosters/" + name);
        driver.run(0.1);
    }
    rt::Point centreOfCell(int column, int row) { return levelPlayer.field().toGlobal(cell(column, row).getCenterPoint()); }
    BubbleCell& cell(int column, int row) { return levelPlayer.field().cellAt(column, row); }
    static GamePanel& panel() { return *GamePanel::instance; }
    static int ownedCount(int id) { return std::max(0, UserBoosters::getCountById(id)); }
    static rt::Value timedLevelSettings() {
        return rt::Value::record({{"type", "time"}, {"timeLimit", 60}, {"questRequirements", rt::Value::record({{"1", 999}})}});
    }
    bool isCountingDown() {
        const int before = levelPlayer.level().gameState->timeLeft();
        driver.run(1.1);
        return levelPlayer.level().gameState->timeLeft() < before;
    }

    LevelPlayer levelPlayer;
};

// Tests BoosterManager, which needs no accept button: the player selects a booster, and the next touch on the field uses it.
struct BoosterManagerTest : BoosterBar {
    static ShopListItems::Item shopItem(int id) { return ShopListItems::getInstance().getBoosterById(std::to_string(id)); }
    void selectBooster(const ShopListItems::Item& booster) {
        BoosterManager::proceedTouch(booster);
        driver.run(0.1);
    }
};

} // namespace

TEST_F(BoosterBar, BoosterIsSpentOnlyAfterConfirmation) {
    startLoggedIn({.level = 10});
    setBoosters({pick});
    openLevel(replaceInRow(fieldWithoutMatches, 6, 2, "8"));
    chooseBooster("pick");
    driver.press(acceptButton);
    driver.tap(centreOfCell(6, 2));
    EXPECT_FALSE(panel().boosterTargetWasChosen()) << "the magic wand cannot be used on a pepperbox";
    driver.tap(centreOfCell(1, 1));
    EXPECT_EQ(panel().getCursor()->cell(), &cell(1, 1));
    driver.swipe(centreOfCell(2, 2), centreOfCell(6, 2), 0.5);
    driver.run(1);
    EXPECT_EQ(panel().getCursor()->cell(), &cell(5, 2)) << "the cursor must stay on the last cell where the booster can be used";
    EXPECT_EQ(levelPlayer.pieceCodes(), replaceInRow(fieldWithoutMatches, 6, 2, "8"))
        << "choosing the booster's target must not swap pieces";
    EXPECT_EQ(ownedCount(pick), 2);

    const BallPtr picked = cell(5, 2).ball();
    const auto unitOfWand = [this] {
        const rt::DisplayObject& wand = *driver.find("wand");
        return (wand.toGlobal({1, 0}) - wand.toGlobal({})).length();
    };
    const double hovered = unitOfWand();
    driver.press(acceptButton);
    EXPECT_NEAR(unitOfWand() / hovered, 1, 0.1) << "the wand must keep its size when the player accepts the target";
    driver.run(0.1);
    EXPECT_EQ(ownedCount(pick), 1);
    EXPECT_FALSE(panel().getCursor());
    EXPECT_EQ(cell(5, 2).ball(), picked) << "the piece must stay until the wand has reached it";
    waitForTurn();
    EXPECT_NE(cell(5, 2).ball(), picked);
    EXPECT_EQ(world.requestNames("game"), "update_booster");
    EXPECT_EQ(ownedCount(pick), 1);
    EXPECT_NE(driver.objectTree("pick/count").find("\"1\""), std::string::npos);
}

TEST_F(BoosterBar, BoughtBoosterIsSelectedAutomatically) {
    startAsGuest(5, 49);
    setBoosters({});
    openLevel(fieldWithoutMatches, timedLevelSettings());
    ASSERT_TRUE(isCountingDown());
    chooseBooster("locust");
    EXPECT_FALSE(isCountingDown());
    driver.run(1);
    driver.press("buy_button");
    driver.run(0.35);
    EXPECT_EQ(Main::player.coins(), 0);
    EXPECT_EQ(ownedCount(locust), 1);
    EXPECT_FALSE(panel().boosterIslelected);
    driver.run(0.25);
    EXPECT_TRUE(panel().boosterIslelected);

    driver.run(1);
    driver.swipe(centreOfCell(2, 2), centreOfCell(4, 3), 0.5);
    driver.press(acceptButton);
    driver.run(0.1);
    waitForTurn();
    EXPECT_EQ(ownedCount(locust), 0);
    EXPECT_TRUE(isCountingDown());
}

TEST_F(BoosterBar, BoosterBoughtInOneLevelIsNotSelectedInTheNext) {
    startAsGuest(5, 49);
    setBoosters({});
    openLevel();
    chooseBooster("locust");
    driver.run(1);
    driver.press("buy_button");
    driver.run(0.35);
    openLevel();
    driver.run(1);
    EXPECT_EQ(ownedCount(locust), 1);
    EXPECT_FALSE(panel().boosterIslelected);
    EXPECT_EQ(levelPlayer.field().currentBoosterId, 0);
}

TEST_F(BoosterBar, DoubleClickOnBoosterActsAsOneClick) {
    startLoggedIn({.level = 10});
    setBoosters({pick, locust, plusOne, cat});
    openLevel(fieldWithoutMatches, timedLevelSettings());
    const auto clickTwice = [this](const std::string& name) {
        const rt::Point place = driver.touchPoint(name);
        for (const double pause : {0.2, 0.5}) {
            driver.tap(place);
            driver.run(pause);
        }
    };
    for (const bool wide : {false, true}) {
        if (wide) driver.resize(1920, 1080);
        driver.run(1);
        // After the first click of a double click, another button appears at the same place. The second click must not press this
        // new button.
        for (const std::string name : {"pick", "locust", "cat"}) {
            SCOPED_TRACE(name);
            clickTwice("panelBoosters/" + name);
            EXPECT_TRUE(panel().boosterIslelected);
            clickTwice(wide ? "boosterDeclineBtnLands" : declineButton);
            EXPECT_FALSE(panel().boosterIslelected);
        }
    }
    // The server responds only after the booster's animation has ended.
    world.setServerCondition({::world::Condition::Late, 6}, "game");
    clickTwice("panelBoosters/plus1");
    driver.run(10);
    EXPECT_EQ(ownedCount(plusOne), 1);
}

TEST_F(BoosterBar, CancelledBoosterIsNotSpent) {
    startAsGuest(10);
    setBoosters({cat});
    openLevel();
    const std::function<void()> ways[] = {[&] { driver.press(declineButton); }, [&] { chooseBooster("cat"); },
                                          [&] { driver.pressKey("back"); }};
    for (const auto& decline : ways) {
        chooseBooster("cat");
        driver.tap(centreOfCell(3, 3));
        driver.run(1);
        ASSERT_TRUE(panel().boosterTargetWasChosen());
        const int layers = boosterLayer().childCount();
        decline();
        driver.run(3);
        EXPECT_FALSE(panel().boosterIslelected);
        EXPECT_FALSE(QuitLevelDialog::isOpen());
        EXPECT_NO_THROW(driver.touchPoint("btnSettings"));
        EXPECT_EQ(boosterLayer().childCount(), layers - 2) << "the cursor and its trail must be removed";
        EXPECT_EQ(ownedCount(cat), 2);
        EXPECT_TRUE(levelPlayer.isOpen());
    }
}

TEST_F(BoosterBar, UnusableBoosterIsNotSpent) {
    startAsGuest(8);
    setBoosters({plusOne, cat});
    // The booster "plus one" only affects pieces that the level asks for. This level asks only for tomatoes, and the field
    // contains none, so the booster cannot be used.
    openLevel(fieldWithoutMatches, rt::Value::record({{"questRequirements", rt::Value::record({{"4", 9}})}}));
    chooseBooster("cat"); // the player is on level 8, but the booster "cat" is unlocked at level 9
    EXPECT_FALSE(panel().boosterIslelected);
    EXPECT_FALSE(driver.find("cat/count")->isVisible());
    chooseBooster("plus1");
    EXPECT_TRUE(CustomPopup::isOpen());
    EXPECT_EQ(ownedCount(plusOne), 2);
}

TEST_F(BoosterBar, BoostersLookDisabledWhenOnlyAPotionCanBeUsed) {
    startAsGuest(10);
    setBoosters({pick});
    openLevel(replaceInRow(fieldWithoutMatches, 1, 3, "710"), *rt::json::parse(R"({"baskets": {"13": {"2": 1, "charges": 1}},
                                                             "questRequirements": {"710": 1}})"));
    const auto looksUsable = [this] { return driver.find("pick/count")->isVisible() && !driver.find("pick")->filter(); };
    ASSERT_TRUE(looksUsable());
    dynamic_cast<CauldronBall&>(*cell(1, 3).ball()).collectItem(BallType::WATERMELON, {});
    ASSERT_TRUE(levelPlayer.field().canWinWithFinalPotion());
    levelPlayer.field().letPlayerPourFinalPotion();
    EXPECT_FALSE(looksUsable());
    // The player still has moves left, so checkEndGame() allows moves and boosters again.
    levelPlayer.level().checkEndGame();
    EXPECT_TRUE(looksUsable());
}

TEST_F(BoosterBar, LevelCountdownPausesDuringTambourineBooster) {
    startAsGuest(10);
    setBoosters({pick, plusOne});
    openLevel(fieldWithoutMatches, timedLevelSettings());
    chooseBooster("plus1");
    EXPECT_EQ(ownedCount(plusOne), 1);
    EXPECT_FALSE(isCountingDown());
    waitForTurn();
    driver.run(1);
    EXPECT_EQ(cell(0, 0).ball()->extraValuePermanent(), 1);
    EXPECT_EQ(cell(1, 0).ball()->extraValuePermanent(), 0) << "only vegetables that are a target of the level gain value";
    EXPECT_TRUE(isCountingDown());

    chooseBooster("pick");
    driver.tap(centreOfCell(3, 3));
    driver.press(acceptButton);
    EXPECT_TRUE(isCountingDown());
    EXPECT_TRUE(BoosterEffect::boosterPlay());
}

TEST_F(BoosterBar, LeavingTheLevelStopsActiveBooster) {
    startAsGuest(10);
    setBoosters({pick, locust, plusOne, cat});
    openLevel(fieldWithoutMatches, timedLevelSettings());
    for (const std::string name : {"pick", "locust", "plus1", "cat"}) {
        SCOPED_TRACE(name);
        chooseBooster(name);
        if (name != "plus1") {
            driver.tap(centreOfCell(3, 3));
            driver.press(acceptButton);
        }
        ASSERT_TRUE(BoosterEffect::boosterPlay());
        ASSERT_FALSE(Dim::autoOrient);
        openLevel(fieldWithoutMatches, timedLevelSettings());
        EXPECT_FALSE(BoosterEffect::boosterPlay());
        EXPECT_TRUE(Dim::autoOrient);
        driver.run(4);
        EXPECT_EQ(levelPlayer.pieceCodes(), fieldWithoutMatches);
        EXPECT_EQ(cell(0, 0).ball()->extraValuePermanent(), 0);
    }
}

TEST_F(BoosterBar, BoosterSelectionWaitsForPendingServerResponse) {
    startAsGuest(10);
    setBoosters({pick});
    for (const bool levelIsLeft : {false, true}) {
        openLevel();
        Connection::updBoosterIsProcessing_ = true;
        chooseBooster("pick");
        EXPECT_TRUE(LevelLoadingPanel::superImmortal);
        EXPECT_FALSE(panel().boosterIslelected);
        if (levelIsLeft) openLevel();
        Connection::updBoosterIsProcessing_ = false;
        std::exchange(Connection::updBoosterAfterBuy_, {})();
        EXPECT_FALSE(LevelLoadingPanel::superImmortal);
        EXPECT_EQ(panel().boosterIslelected, !levelIsLeft);
    }
}

TEST_F(BoosterManagerTest, RepeatedRequestSpendsOnlyOneBooster) {
    startLoggedIn({.level = 10});
    setBoosters({locust});
    openLevel();
    selectBooster(shopItem(locust));
    driver.tap(centreOfCell(3, 3));
    driver.run(1);
    EXPECT_EQ(BoosterManager::useCount(), 1);
    BoosterManager::refreshLastUseBooster();
    driver.run(5);
    EXPECT_EQ(world.requestNames("game"), "update_booster") << "a retry within five seconds must be ignored";

    world.setCommandAnswer("update_booster", "{}");
    BoosterManager::refreshLastUseBooster();
    driver.run(1);
    EXPECT_EQ(world.requestNames("game"), "update_booster update_booster");
    EXPECT_EQ(ownedCount(locust), 1);
    EXPECT_FALSE(BoosterManager::purchaiseBoosterOnServer);
}

TEST_F(BoosterManagerTest, HandBoosterSwapsTwoPieces) {
    startAsGuest(10);
    setBoosters({ShopListItems::BOOST_HAND});
    openLevel();
    const auto hand = std::make_shared<Booster>(
        rt::Value::record({{"id", ShopListItems::BOOST_HAND}, {"name", "hand"}, {"texture_atlas", "AtlasBoosterHand"}}));
    const BallPtr first = cell(0, 0).ball(), second = cell(7, 4).ball();
    const auto carryTo = [&](int column, int row) {
        selectBooster(hand);
        driver.tap(centreOfCell(0, 0));
        driver.run(1.5);
        EXPECT_LT(first->alpha(), 1);
        driver.tap(centreOfCell(column, row));
        waitForTurn();
        EXPECT_EQ(first->alpha(), 1);
        EXPECT_FALSE(BoosterManager::getCursor());
    };
    carryTo(0, 0);
    EXPECT_EQ(BoosterManager::useCount(), 0);
    carryTo(7, 4);
    EXPECT_EQ(BoosterManager::useCount(), 1);
    EXPECT_EQ(cell(0, 0).ball(), second);
    EXPECT_EQ(cell(7, 4).ball(), first);
}
