#include "minesweeper/MiniGameTest.h"

#include "base/TimeoutUtil.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/LevelCompletedPopup.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "map/SettingsPanelMobile.h"
#include "play/Pictures.h"
#include "play/PlayedLevel.h"
#include "play/TestLevel.h"
#include "server/MobileNetworkingManager.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/MessageDialog.h"
#include "tutorial/HelperHF.h"

using namespace hollyfen;

namespace {

struct DeviceKeys;

// A situation in which the player presses the back key or the menu key. See screenText() for the format of `screenBefore`,
// `screenAfter` and `screenLater`.
struct KeyPressMoment {
    const char* name;
    const char* key;
    void (*playUntilKeyPress)(DeviceKeys&); // plays the game until the moment of the key press
    const char* screenBefore;               // what is visible before the key press
    const char* screenAfter;                // what must be visible immediately after the key press
    const char* screenLater;                // what must be visible `secondsUntilLater` seconds after the key press
    double secondsUntilLater = 3;
};

void PrintTo(const KeyPressMoment& moment, std::ostream* out) { *out << moment.key; }

struct DeviceKeys : MiniGameTest, testing::WithParamInterface<KeyPressMoment> {
    // Returns the name of the current screen, followed by everything that is open on the screen, such as "map ShopDialog".
    static std::string screenText() {
        constexpr const char* screens[] = {"menu", "map", "level", "mini-game"};
        std::string seen = screens[Display::getInstance().currentScreen()];
        for (const rt::DisplayObjectPtr& child : Dialog::layer()->childList())
            if (const auto* const window = dynamic_cast<Dialog*>(child.get()); window && !window->isClosingOrClosed())
                seen += " " + drive::className(*window);
        if (LevelLoadingPanel::onScreen) seen += " loading";
        if (LevelLoadingPanel::shownWithoutCook) seen += " spinner";
        if (Main::settingsPanelInstance->isOnStage() && Main::settingsPanelInstance->isVisible()) seen += " settings";
        if (LevelPlayer::hasLevel() && BubbleMain::getInstance()->isPaused()) seen += " paused";
        return seen;
    }
    void waitUntil(const std::function<bool()>& condition) {
        for (int tenth = 0; tenth < 600 && !condition(); ++tenth) driver.run(0.1);
    }
    void openMapAsGuest(int level) {
        startAsGuest(level);
        goToMap();
    }
    void completeTargets() {
        startAsGuest(3);
        const rt::Value rules = rt::json::parse(R"({"id": 3, "moveLimit": 3, "questRequirements": {"4": 3}})").value();
        openLevelOnScreen(driver, levelRecord(fieldBeforeTomatoMatch, rules));
        LevelPlayer().makeMove({2, 5, true});
    }
};

const KeyPressMoment keyPressMoments[] = {
    {"BackKeyCancelsOpeningOfMiniGame", "back",
     [](DeviceKeys& game) {
         game.openMapAs();
         game.world.setServerCondition({world::Condition::Silent}, "game");
         game.driver.press("mines_btn");
         game.driver.run(0.1);
     },
     "map spinner", "map", "map"},
    {"BackKeyDoesNotPreventNextMiniGameWindow", "back",
     [](DeviceKeys& game) {
         game.openMapAs();
         game.press("mines_btn");
         game.press("close_button", 0.9); // closes the rules of the mini-game; then the window MinerDialog opens
     },
     "map", "map", "map MinerDialog"},
    {"BackKeyIsIgnoredWhileWheelSpins", "back",
     [](DeviceKeys& game) {
         game.openMapAs();
         game.press("btnWheel", 3);
         game.press("btnSpin", 1);
     },
     "map WheelDialog", "map WheelDialog", "map WheelDialog WheelOfFortunePopup", 7},
    {"BackKeyClosesBossIntro", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(10);
         game.press("10");
     },
     "map BossIntroDialog", "map", "map"},
    {"BackKeyClosesMessageAndBossIntroFollows", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(10);
         MessageDialog::getInstance().showMessage("A gift", "has come");
         game.driver.run(0.1);
         BossIntroDialog::getInstance().startNewGame(rt::Value::record({{"id", 10}}));
         game.driver.run(2);
     },
     "map MessageDialog", "map", "map BossIntroDialog"},
    {"BackKeyDoesNotCloseGiftBeforeItAppears", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(5);
         MessageDialog::getInstance().showMessage("A message", "before the gift");
         BoosterUnlockedDialog::showAdLinkGift(rt::Value::list({rt::Value::record({{"type", "coins"}, {"count", 5}})}));
         game.driver.run(2);
         game.driver.pressKey("back");
         game.driver.run(0.8);
     },
     "map", "map", "map BoosterUnlockedDialog"},
    {"GiftFromLinkAppearsAfterLeavingMap", "back",
     [](DeviceKeys& game) {
         game.openMapAs();
         rt::app().handleLaunch({"hollyfen://open?sig_reward=" + world::md5("25.spring") + "&reward=25.spring"});
         game.driver.run(0.5);
     },
     "map", "menu", "menu BoosterUnlockedDialog"},
    {"BackKeyIsIgnoredBeforeTimedLevel", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(6);
         game.press("6");
         game.driver.press("btnPlay");
         game.waitUntil(StartLevelOnTime::isOnScreen);
     },
     "level StartLevelOnTime", "level StartLevelOnTime", "level StartLevelOnTime"},
    {"BackKeyIsIgnoredWhenBonusRoundStarts", "back",
     [](DeviceKeys& game) {
         game.completeTargets();
         game.waitUntil(MegaHarvesterPanel::isOnScreen);
     },
     "level MegaHarvesterPanel", "level MegaHarvesterPanel", "level MegaHarvesterPanel", 0.7},
    {"BackKeyIsIgnoredDuringBonusRound", "back",
     [](DeviceKeys& game) {
         game.completeTargets();
         game.waitUntil(MegaHarvest::isActive);
     },
     "level", "level", "level", 1},
    {"BackKeyDoesNotCloseWinMessage", "back",
     [](DeviceKeys& game) {
         game.completeTargets();
         game.waitUntil(LevelCompletedPopup::isOnScreen);
     },
     "level LevelCompletedPopup", "level LevelCompletedPopup", "map LevelCompletedResultsDialog", 9},
    {"BackKeyIsIgnoredDuringLoadingScreen", "back",
     [](DeviceKeys& game) {
         game.startAsGuest(5);
         game.press("btnPlay", 0.4);
     },
     "map loading", "map loading", "map"},
    {"LeavingMapCancelsDelayedMessage", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(5);
         TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), 30,
                                      [] { MessageDialog::getInstance().showMessage("Too", "late"); });
     },
     "map", "menu", "menu"},
    {"BackKeyIsIgnoredDuringLogin", "back",
     [](DeviceKeys& game) {
         game.openMapAsGuest(5);
         game.driver.fakeDevice.socialNetwork->presetResults.set("login", "silent");
         MobileNetworkingManager::connectTo("fbm", false);
     },
     "map", "map", "map"},
    {"MenuKeyOpensSettingsOnMap", "menu", [](DeviceKeys& game) { game.openMapAsGuest(5); }, "map", "map settings",
     "map settings"},
    {"MenuKeyOpensSettingsInMiniGame", "menu", [](DeviceKeys& game) { game.startGameWithKnownMines(); }, "mini-game",
     "mini-game settings", "mini-game settings"},
    {"MenuKeyIsIgnoredDuringLesson", "menu",
     [](DeviceKeys& game) {
         game.showsLessons = true;
         game.startAsGuest();
         game.driver.press("btnPlay");
         game.waitUntil([] { return HelperHF::onScreen; });
     },
     "level", "level", "level"},
    {"MenuKeyIsIgnoredDuringLoadingScreen", "menu",
     [](DeviceKeys& game) {
         game.startAsGuest(5);
         game.press("btnPlay", 0.7);
     },
     "map loading", "map loading", "map"},
};

} // namespace

TEST_P(DeviceKeys, KeyPressLeadsToExpectedScreen) {
    const KeyPressMoment& moment = GetParam();
    moment.playUntilKeyPress(*this);
    ASSERT_EQ(screenText(), moment.screenBefore);
    driver.pressKey(moment.key);
    EXPECT_EQ(screenText(), moment.screenAfter);
    driver.run(moment.secondsUntilLater);
    EXPECT_EQ(screenText(), moment.screenLater);
}

INSTANTIATE_TEST_SUITE_P(Device, DeviceKeys, testing::ValuesIn(keyPressMoments),
                         [](const auto& info) { return std::string(info.param.name); });
