#include "level/dialogs/LevelDialogTest.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "data/Actions.h"
#include "level/EndGameDialogManager.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "notices/CompetitionDialog.h"
#include "notices/PopupFbConnection.h"
#include "notices/PushSettingDialogMobile.h"
#include "notices/RateDialog.h"
#include "notices/RateDialogManager.h"
#include "notices/StartWindowsManager.h"
#include "play/Gallery.h"
#include "play/Readable.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "tutorial/HelperHF.h"

using namespace hollyfen;
using rt::Value;

namespace {

constexpr double day = 86400;

void announceCompetition(int time) {
    CompetitionDialog::setParam(Value::record({{"time", time}, {"text", "Who grows the biggest pumpkin?"}}));
}

struct MapNotices : LevelDialogTest {
    MapNotices() { world.serverSettings().set("support_maillist_android_int", Value::record({{"en", "garden@example.org"}})); }
};

struct RatingRequest : MapNotices {
    void startDaysLater(double days, int level = 12) {
        startAsGuest(level);
        rt::setWallClock(rt::wallClock() + days * day);
        goToMap();
    }
    static bool opensRatingDialogAfterWin() {
        RateDialogManager::checkOptions();
        RateDialogManager::incVictory();
        RateDialogManager::checkOptions();
        return RateDialog::isOpen();
    }
};

struct NoticeLayout : MapNotices, testing::WithParamInterface<const char*> {};

} // namespace

TEST_F(MapNotices, DisabledNotificationsAreNotScheduled) {
    startAsGuest(20);
    Connection::IS_QUESTS_ENABLE = false;
    const auto planned = [this] {
        driver.sendToBackground();
        const std::size_t count = driver.fakeDevice.notifications->scheduled.size();
        driver.bringToForeground();
        driver.run(2);
        return count;
    };
    EXPECT_GT(planned(), 0u);
    driver.press("btnSettings");
    driver.run(1);
    driver.press("btnNotif");
    press<PushSettingDialogMobile>("all");
    for (const char* row : {"lives", "wheel", "purchases"}) EXPECT_NO_THROW(driver.touchPoint(row));
    EXPECT_FALSE(showsText("Quests"));
    driver.pressKey("back");
    driver.run(2);
    for (int row = 0; row < 4; ++row)
        EXPECT_EQ(SharedManager::getSetting(SharedManager::KEY_PUSH, "checkBox_" + std::to_string(row)).boolean(), row == 3);
    EXPECT_EQ(planned(), 0u);
}

TEST_F(MapNotices, CompetitionInvitationAppearsOnceOnMap) {
    driver.fakeDevice.billing->isSupported = false; // without an app store, there are no special offers
    startLoggedIn({.level = 12});
    StartWindowsManager& windows = StartWindowsManager::instance();
    announceCompetition(1);
    announceCompetition(1);
    driver.run(2);
    EXPECT_FALSE(CompetitionDialog::existingInstance());
    goToMap();
    EXPECT_TRUE(windows.isPopupActive());
    press<CompetitionDialog>("btnJoin");
    driver.run(2);
    EXPECT_EQ(driver.fakeDevice.systemServices->openedLinks, std::vector{PellSocApi::APP_GROUP_URL});
    announceCompetition(1);
    EXPECT_FALSE(windows.isPopupActive());

    // At most three windows may be shown in each run. The CompetitionDialog above was the first, and "ActionDialog" is the
    // second.
    for (int time = 0; time < 2; ++time) windows.add_to_show("ActionDialog"); // this window is shown only once per day
    // "SeedsSaleDialog" does not open, because there is no special offer. So this window does not count towards the limit of
    // three windows, and one more window may be shown.
    windows.add_to_show("SeedsSaleDialog");
    EXPECT_FALSE(windows.isPopupActive());
    announceCompetition(2);
    press<CompetitionDialog>("close_button");
    driver.run(2);
    announceCompetition(3);
    driver.run(2);
    EXPECT_FALSE(Dialog::hasAnyDialog() || windows.isPopupActive());
}

TEST_F(MapNotices, SaleWindowAtGameStartDoesNotBlockOtherWindows) {
    driver.preparations.push_back([this] {
        myAccount()["user"].set("hero", 1);
        Actions::setActions(rt::json::parse(R"([{"end_date": 4e9, "boosters": [{"id": "3", "type": "booster"}]}])").value());
    });
    startLoggedIn({.level = 12});
    EXPECT_TRUE(SharedManager::getSetting("ActionDialog", "last_date").exists());
    EXPECT_FALSE(StartWindowsManager::instance().isPopupActive());
}

TEST_F(MapNotices, CompetitionDialogWaitsUntilTutorialEnds) {
    startLoggedIn({.level = 12});
    goToMap();
    HelperHF::onScreen = true;
    announceCompetition(1);
    driver.run(2);
    EXPECT_FALSE(CompetitionDialog::existingInstance());
    HelperHF::onScreen = false;
    driver.run(2);
    EXPECT_TRUE(CompetitionDialog::isOnScreen());
}

TEST_F(RatingRequest, LostBossLevelCountsAsOnlyOneLoss) {
    startDaysLater(3.1);
    Value boss = Game::getLevelById(30).copy();
    boss.set("id", 30);
    EndGameDialogManager::setEndGameData(std::make_shared<Game>(Value::record({{"level", boss}})), BubbleMain::END_GAME_LOSE_MOVE,
                                         false);
    EndGameDialogManager::onBossLevelFailedLastChanceDialogClosed();
    waitForWindow<BossLooseDialog>();
    driver.run(1);
    EXPECT_EQ(reportedResults.size(), 1u);
    EXPECT_EQ(SharedManager::getSetting("new_rate_dialog", "fails").integer(), 1);
}

TEST_F(RatingRequest, AppearsAfterThreeConsecutiveWins) {
    startDaysLater(3.1, 13);
    Value record = Game::getLevelById(11);
    record.set("type", Game::ON_QUEST);
    record.set("moveLimit", 12);
    record.set("elementsChances", Game::getLevelById(1)["elementsChances"]);
    record.set("questRequirements", Value::record({{"4", 3}}));
    EXPECT_FALSE(opensRatingDialogAfterWin());
    RateDialogManager::incFail();
    EXPECT_FALSE(opensRatingDialogAfterWin());
    EXPECT_FALSE(opensRatingDialogAfterWin());
    driver.press("11");
    press<LevelInfoDialog>("btnPlay");
    waitForLevel();
    for (int step = 0; step < 400 && !levelPlayer.hasEnded(); ++step) {
        if (levelPlayer.isOpen() && !MegaHarvest::isActive()) levelPlayer.makeGoodMove();
        driver.run(0.5);
    }
    press<LevelCompletedResultsDialog>("close_button");
    press<RateDialog>("btnRate");
    driver.run(2);
    EXPECT_EQ(driver.fakeDevice.systemServices->openedLinks, std::vector{Connection::STORE_LINK});
    EXPECT_TRUE(SharedManager::getSetting("new_rate_dialog_never", "isNever").boolean());
}

TEST_F(RatingRequest, IsNotShownTooEarlyOrTooOften) {
    startDaysLater(2.9);
    const auto neverPrompts = [] {
        RateDialogManager::onWheelWin();
        return !opensRatingDialogAfterWin() && !opensRatingDialogAfterWin() && !opensRatingDialogAfterWin();
    };
    EXPECT_TRUE(neverPrompts()) << "the game must not ask for a rating in the first three days";
    rt::setWallClock(rt::wallClock() + day);
    const std::string link = std::exchange(Connection::STORE_LINK, "");
    EXPECT_TRUE(neverPrompts()) << "the game must not ask for a rating if the address of the app store is unknown";
    Connection::STORE_LINK = link;
    SharedManager::setSetting("new_rate_dialog", "levelAfterClose", 3);
    EXPECT_TRUE(neverPrompts()) << "the game must not ask again nine levels after the player has closed the window";
    SharedManager::setSetting("new_rate_dialog", "levelAfterClose", 2);

    ASSERT_TRUE(opensRatingDialogAfterWin());
    press<RateDialog>("btnWrite");
    driver.run(3);
    EXPECT_TRUE(driver.fakeDevice.systemServices->openedLinks.at(0).starts_with("mailto:garden@example.org"));
    EXPECT_EQ(SharedManager::getSetting("new_rate_dialog", "levelAfterClose").integer(), 12);
    SharedManager::setSetting("new_rate_dialog", "levelAfterClose", 2);
    EXPECT_TRUE(neverPrompts()) << "the game must not ask twice in the same run";
}

// Opens each window in both orientations of the screen. Set HOLLYFEN_SHOTS=FOLDER to save screenshots in that folder.
TEST_P(NoticeLayout, WindowsFitPortraitAndLandscape) {
    const char* const folder = std::getenv("HOLLYFEN_SHOTS");
    if (folder) driver.options.renderMode = rt::Renderer::RenderMode::Offscreen;
    driver.options.width = 540, driver.options.height = 960;
    startLoggedIn({.level = 12, .friends = 8, .invitableFriends = 0});
    world::sendGift(world, "fbm", "0", player.id, Value::record({{"seeds", 5}}));
    for (int sender = 100001; const int type : {6, 5, 2, 3, 1, 8})
        world::sendMail(world, "fbm", std::to_string(sender++), player.id, type, 2);
    LangManager::load(GetParam());
    Connection::IS_QUESTS_ENABLE = true;
    goToMap();
    for (const auto& [name, show, needsFriends] : gallery::noticeWindows()) {
        SCOPED_TRACE(name);
        show();
        waitUntil([] { return Dialog::currentWindow() && Dialog::currentWindow()->currentState() == Dialog::SHOWED; }, name);
        for (int turn = 0; turn < 2; ++turn) {
            if (turn) driver.resize(Dim::pixelHeight, Dim::pixelWidth);
            driver.run(1.2);
            expectReadable(*Dialog::currentWindow());
            if (folder)
                driver.saveScreenshot(
                    fmt::format("{}/{}-{}-{}.png", folder, GetParam(), Dim::isPortrait() ? "port" : "land", name));
        }
        Dialog::currentWindow()->destruct();
    }
}

INSTANTIATE_TEST_SUITE_P(Languages, NoticeLayout, testing::ValuesIn(LangManager::ALL));
