#include "play/GameTest.h"

#include "base/sound/SoundManager.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/SettingsPanelMobile.h"
#include "play/PlayedLevel.h"
#include "server/Connection.h"

using namespace hollyfen;

namespace {

struct MenuTest : GameTest {
    void press(const char* name, double seconds = 1) {
        driver.press(name);
        driver.run(seconds);
    }
    bool isOpen() const { return Main::settingsPanelInstance->panelShown && Main::settingsPanelInstance->isVisible(); }
    bool showsText(const char* text) const { return driver.visibleTexts().find(text) != std::string::npos; }
    template <class Condition>
    bool waitUntil(Condition holds, int seconds = 20) {
        for (; seconds > 0 && !holds(); --seconds) driver.run(1);
        return holds();
    }
    void startLevelFromInfoDialog() {
        if (LevelInfoDialog::isOpen()) press("btnPlay", 0);
        driver.run(7);
    }
    // Swaps two pieces with a swipe.
    void swipe(const LevelPlayer& hand, const LevelPlayer::Move& move) {
        const auto middle = [&hand](int column, int row) {
            const BaseBall& piece = *hand.field().getBallByPosition(column, row);
            return piece.toGlobal(piece.localBounds().centre());
        };
        driver.swipe(middle(move.column, move.row), middle(move.column + !move.down, move.row + move.down));
    }
};

} // namespace

TEST_F(MenuTest, SettingsApplyImmediatelyAndSurviveARestart) {
    start();
    press("btnSettings");
    for (const char* const button : {"btnMusic", "btnSound", "btnLang"}) press(button);
    EXPECT_TRUE(isOpen());
    EXPECT_FALSE(SoundManager::isMusicEnabled());
    EXPECT_FALSE(SoundManager::isSoundEnabled());
    EXPECT_TRUE(showsText("SPIELEN"));
    press("btnNotif");
    EXPECT_TRUE(showsText("MITTEILUNGEN"));
    driver.quit();

    start();
    EXPECT_FALSE(SoundManager::isMusicEnabled());
    EXPECT_FALSE(SoundManager::isSoundEnabled());
    EXPECT_TRUE(showsText("SPIELEN"));
}

TEST_F(MenuTest, TouchOutsideClosesTheSettings) {
    start();
    press("btnSettings");
    EXPECT_TRUE(isOpen());
    press("btnSettings");
    EXPECT_FALSE(isOpen()) << "a tap on the settings button must close the open settings, and not open them again";
    press("btnSettings");
    driver.tap({100, 300});
    driver.run(1);
    EXPECT_FALSE(isOpen());
}

TEST_F(MenuTest, LeavingTheMenuCancelsPendingWindows) {
    driver.preparations.push_back([] { storeGuestProgress(5, 0); });
    start();
    press("btnSettings");
    press("btnNotif", 0.1);
    press("btnPlay", 8);
    ASSERT_TRUE(Display::isMap());
    EXPECT_FALSE(Dialog::hasAnyDialog());
}

TEST_F(MenuTest, BackKeyOpensTheQuitDialog) {
    start();
    driver.pressKey("back");
    driver.run(2);
    press("close_button");
    EXPECT_TRUE(driver.isRunning());
    driver.pressKey("back");
    driver.run(2);
    press("closebtn");
    EXPECT_FALSE(driver.isRunning());
}

TEST_F(MenuTest, WinningALevelLeadsToTheNextLevel) {
    start();
    press("btnPlay", 7);
    const LevelPlayer hand;
    const int moves = hand.level().gameState->movesLeft();
    swipe(hand, hand.possibleMoves().front());
    driver.run(1);
    EXPECT_EQ(dynamic_cast<const rt::Text&>(*driver.find("tfMoves")).text(), std::to_string(moves - 1));
    while (!hand.hasEnded()) {
        if (hand.isOpen()) hand.makeGoodMove();
        driver.run(0.5);
    }
    ASSERT_EQ(hand.level().outcome(), BubbleMain::END_GAME_WIN);

    ASSERT_TRUE(waitUntil([] {
        return LevelCompletedResultsDialog::hasInstance() &&
               LevelCompletedResultsDialog::getInstance().currentState() == Dialog::SHOWED;
    }));
    EXPECT_TRUE(showsText("5/5")) << "the map behind the results window must show the life that the player got back";
    driver.run(2);
    press("btnContinue", 1.5);
    ASSERT_TRUE(Display::isMap());
    EXPECT_EQ(Main::player.level(), 2);
    EXPECT_EQ(Main::player.life, 5);
    driver.run(3);
    startLevelFromInfoDialog();
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(BubbleMain::getInstance()->gameState->level, 2);
}

TEST_F(MenuTest, LeavingALevelCostsALifeAndOffersRetry) {
    start();
    press("btnPlay", 7);
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(Main::player.life, 4);
    driver.pressKey("back");
    driver.run(2);
    press("btnCancel", 3);
    press("ok_button", 7); // the button "Try again"
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(Main::player.life, 3);
    driver.pressKey("back");
    driver.run(2);
    press("btnCancel", 3);
    press("close_button", 5);
    EXPECT_TRUE(Display::isMap());
}

TEST_F(MenuTest, BuyingLivesStartsThePreviouslyTappedLevel) {
    start();
    const rt::Value save = Connection::load();
    save["user"].set("level", 2);
    save["user"].set("life", 0);
    save["user"].set("my_time", 1500);
    Connection::save(save);
    Main::player.setLevel(2);
    Main::player.life = 0;
    press("btnPlay", 3);
    press("2", 2);
    driver.resize(1920, 1080); // rotates the screen, so that the open window is created again
    driver.run(1);
    press("buy_button", 4);
    startLevelFromInfoDialog();
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(BubbleMain::getInstance()->gameState->level, 2);
    EXPECT_EQ(Main::player.life, 4);
}

TEST_F(MenuTest, LivesCannotBeBoughtWithoutGold) {
    start();
    Main::player.life = 0;
    Main::player.setCoins(0);
    NoMoreLivesDialog::getInstance().show();
    driver.run(2);
    press("buy_button");
    EXPECT_EQ(Main::player.life, 0);
    EXPECT_TRUE(NoMoreLivesDialog::hasInstance());
}
