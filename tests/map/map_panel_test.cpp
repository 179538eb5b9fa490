#include "map/MapTest.h"

#include "base/Timestamp.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/GPGPanelMobile.h"
#include "map/MainPanelMobile.h"
#include "notices/CompetitionDialog.h"
#include "play/PlayedLevel.h"
#include "play/Progress.h"
#include "quests/QuestManager.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ShopDialogMobile.h"
#include "social/PellSocApi.h"
#include "social/mail/GiftContentDialog.h"
#include "toolkit/buttons/Button.h"

using namespace hollyfen;

namespace {

struct MapPanelTest : MapTest {
    static MainPanelMobile& panel() { return static_cast<MainPanelMobile&>(*MainPanel::instance); }
    static rt::DisplayObject& part(const char* name) { return panel().getChild(name); }
    std::string livesText() const { return textOf("tfLives") + " " + textOf("panelLife/tfTime"); }
    void visitLevel(double seconds) {
        Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(3), .amulets = rt::Value::record()});
        driver.run(seconds);
        Display::switchScreen(Display::MAP_SCREEN);
    }
    static void startSale(int seconds) {
        BuySeedsPopupMobile::setSales(rt::Value::record({{"coins_pack_30", 10}, {"coins_pack_100", 20}}),
                                      rt::Value::record({{"coins_pack_30", seconds}, {"coins_pack_100", 1}}));
        panel().updateActionLabels();
    }
};

} // namespace

TEST_F(MapPanelTest, ButtonsKeepTheirDistanceToTheScreenEdges) {
    openMapAsGuest(5);
    struct Screen {
        int width, height, shiftX, shiftY;
    };
    for (const Screen screen : {Screen{1920, 1080, 0, -200}, {1080, 1920, -840, 640}, {2048, 1536, 0, 160}}) {
        driver.resize(screen.width, screen.height);
        driver.run(1);
        const auto shift = [](const char* name) {
            const auto& drawn = rt::loadLayout("MapPanelMobileMock")->children(0);
            const auto child = std::ranges::find(drawn, name, &rt::LayoutChild::name);
            return part(name).position() - rt::Point{child->x, child->y};
        };
        const double dx = screen.shiftX, dy = screen.shiftY;
        EXPECT_EQ(shift("btnShop"), rt::Point(0, dy));
        EXPECT_EQ(shift("btnMail"), rt::Point(dx, 0));
        EXPECT_EQ(shift("panelSeeds"), rt::Point(0, 0));
        for (const char* const name : {"btnSettings", "socNetworkPanel", "btnGPlay"}) {
            EXPECT_EQ(shift(name).x, dx) << name << " must keep its distance to the right edge of the screen";
            EXPECT_EQ(shift(name).y, dy) << name << " must keep its distance to the lower edge of the screen";
        }
        EXPECT_EQ(part("btnShop").scaleX(), screen.width > screen.height ? 0.8 : 1);
        panel().setBtnMinesweeperVisible(true);
        const auto& mines = static_cast<const Button&>(part("mines_btn"));
        EXPECT_EQ(mines.y(), int(part("btnShop").y() - 25 - mines.bg->height() * mines.scaleY()))
            << "a hidden button must not leave a gap in the column of buttons";
    }

    driver.resize(3840, 1080);
    driver.run(1);
    panel().setBtnWheelVisible(true);
    EXPECT_GE(part("mines_btn").y(), part("panelLife").bounds().bottom());
    EXPECT_GT(part("btnSettings").boundsIn(rt::stage()).right(), 3700);

    for (const auto& [width, height] : {std::pair{1080, 2520}, {416, 1584}}) { // a phone and a narrow window
        driver.resize(width, height);
        driver.run(1);
        EXPECT_LE(part("panelSeeds").boundsIn(rt::stage()).right(), width);
        EXPECT_LE(part("panelLife").bounds().right(), part("panelSeeds").x() + 1);
        EXPECT_GT(part("btnMail").y(), part("panelSeeds").bounds().bottom());
        EXPECT_LE(part("btnShop").bounds().right(), part("btnGPlay").x());
    }
}

TEST_F(MapPanelTest, LivesRefillOnEveryScreenAndInBackground) {
    startAsGuest(5);
    const rt::Value save = Connection::load();
    save["user"].set("life", 1);
    save["user"].set("life_time", Timestamp::serverTime() - 1490);
    Connection::save(save);
    enterMap();
    for (int second = 0; second < 10 && livesText() != "1 00:00"; ++second) driver.run(1);
    ASSERT_EQ(livesText(), "1 00:00");
    Timestamp::setTime(Timestamp::serverTime() - 30); // the server sets the game's clock back by 30 seconds
    driver.run(1);
    EXPECT_EQ(livesText(), "1 00:29");
    driver.run(30);
    EXPECT_EQ(livesText(), "2 25:00");
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 2);

    visitLevel(100);
    EXPECT_EQ(livesText().substr(0, 6), "2 23:1");
    driver.run(1);
    driver.sendToBackground();
    driver.run(1500);
    driver.bringToForeground();
    EXPECT_EQ(livesText().substr(0, 6), "3 23:1");

    press("panelLife/btnAdd", 2);
    EXPECT_TRUE(NoMoreLivesDialog::isOnScreen());
    press("close_button", 2);
    Main::player.life = 7;
    driver.run(1);
    EXPECT_EQ(livesText(), "5 5/5");
    press("panelLife/btnAdd", 2);
    EXPECT_FALSE(NoMoreLivesDialog::hasInstance());

    Main::player.life = 2;
    UserBoosters::addBooster(ShopListItems::AMULET_FROZEN_HEART, 1);
    panel().updatePanels();
    EXPECT_EQ(livesText(), " ");
    EXPECT_TRUE(isVisible("infinityLives") && isVisible("infinityTime"));
    EXPECT_TRUE(panel().getChild<Container>("panelLife").getChild<Button>("btnAdd").disabled());
    EXPECT_EQ(Main::player.life, 5);
    rt::Value(UserBoosters::list()).clear();
    panel().updatePanels();
    EXPECT_EQ(Main::player.life, 3) << "the player must have the number of lives from the save again";
    const std::string whenTheyEnded = livesText();
    driver.run(2);
    EXPECT_NE(livesText(), whenTheyEnded) << "the countdown must continue after the endless lives have ended";
}

TEST_F(MapPanelTest, SaleCountdownContinuesDuringALevel) {
    openMapAsGuest(5);
    EXPECT_FALSE(isVisible("coins_saleBadge"));
    const double resting = driver.find("coins_saleBadge")->y();
    startSale(3725);
    EXPECT_EQ(textOf("tfSaleTime"), "01:02:05");
    visitLevel(100);
    EXPECT_EQ(textOf("tfSaleTime"), "01:00:25");
    EXPECT_EQ(driver.find("coins_saleBadge")->y(), resting) << "the badge must not slide in again";
    rt::setWallClock(rt::wallClock() + 3000); // the device sleeps for 3000 seconds
    Timestamp::setTime(Timestamp::serverTime() - 9000);
    visitLevel(10);
    EXPECT_EQ(textOf("tfSaleTime"), "00:10:15");

    startSale(2);
    driver.run(4.5);
    EXPECT_FALSE(isVisible("coins_saleBadge"));
    BuySeedsPopupMobile::setSales(rt::Value::record({{"coins_pack_30", 10}}), {});
    rt::setWallClock(rt::wallClock() + 86400);
    driver.run(1.5);
    EXPECT_TRUE(isVisible("coins_saleBadge")) << "a sale without a time limit must not end";
    EXPECT_EQ(textOf("tfSaleTime"), "");
    EXPECT_EQ(driver.find("coins_saleBadge")->y(), resting);
}

TEST_F(MapPanelTest, ShopLabelIsVisibleOnlyDuringASale) {
    openMapAsGuest(5);
    for (const char* const stock : {R"([{"booster_id": 2, "new_price": 10}])", "[]"}) {
        ShopDialogMobile::setSales(*rt::json::parse(stock));
        driver.run(3);
        EXPECT_EQ(isVisible("btnShop/action_label"), stock != std::string("[]"));
    }
}

TEST_F(MapPanelTest, ButtonsAreDisabledWhileALevelOpens) {
    openMapAsGuest(5);
    Map::IS_LEVEL_INFO_SHOWN = true;
    press("btnShop", 0.1);
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    press("btnGPlay");
    EXPECT_TRUE(Main::gpgPanelInstance->panelShown) << "the button for game services must stay enabled";
    press("btn_awards");
    EXPECT_FALSE(Main::gpgPanelInstance->isVisible());
    Map::IS_LEVEL_INFO_SHOWN = false;
    press("btnShop", 0.1);
    EXPECT_TRUE(LevelLoadingPanel::shownWithoutCook && MainPanelMobile::isShowingPopup);
    driver.run(0.2);
    EXPECT_FALSE(MainPanelMobile::isShowingPopup);
}

TEST_F(MapPanelTest, ButtonsForAchievementsGiftsAndQuestsOpenTheirScreens) {
    openMapAsGuest(5);
    for (const auto& [button, screen] :
         {std::pair{"btn_awards", "showAchievements"}, {"btn_gifts", "giftsShowInbox"}, {"btn_quests", "questsShow"}}) {
        auto& calls = driver.fakeDevice.gameServices->calls;
        calls.clear();
        press("btnGPlay");
        press(button);
        EXPECT_EQ(std::ranges::count(calls, screen, [](const auto& call) { return call.first; }), 1)
            << button << " must open its screen exactly once";
        EXPECT_FALSE(Main::gpgPanelInstance->isVisible());
    }
}

TEST_F(MapPanelTest, QuestsAreLoadedBeforeALevelStarts) {
    startAsGuest(16);
    Connection::IS_QUESTS_ENABLE = true;
    QuestManager::releaseInstance();
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(1);
    EXPECT_FALSE(driver.find("quests"));
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(3), .amulets = rt::Value::record()});
    EXPECT_TRUE(QuestManager::instance().localStorage());

    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(2.1);
    EXPECT_EQ(driver.find("quests")->x(), 1080);
}

TEST_F(MapPanelTest, SalePricesAreRequestedOnlyOnceAfterReconnecting) {
    startAsGuest(5);
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(20);
    for (const int screen : {Display::MAP_SCREEN, Display::MENU_SCREEN, Display::MAP_SCREEN, Display::MENU_SCREEN}) {
        Display::switchScreen(screen);
        driver.run(1);
    }
    world.forgetRequests();
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(30);
    EXPECT_EQ(std::ranges::count(world.requests(), "get_stock", &world::Request::name), 1);
}

TEST_F(GameTest, OfflineGuestSeesNoOnlineButtonsOnTheMap) {
    driver.preparations.push_back([] { storeGuestProgress(5, 0); });
    start();
    EXPECT_THROW(driver.touchPoint("main_button"), drive::ActionError);
    driver.press("btnPlay");
    driver.run(3);
    driver.press("btnSettings");
    driver.run(1);
    for (const char* const name : {"main_button", "btnGPlay", "btnMail"})
        EXPECT_THROW(driver.touchPoint(name), drive::ActionError) << name << " must not be available to an offline guest";
    EXPECT_NO_THROW(driver.touchPoint("btnMusic"));
}

TEST_F(MapPanelTest, MapWindowsDoNotOpenAfterLeavingTheMap) {
    openMapAsGuest(5);
    const std::pair<const char*, std::function<void()>> requests[] = {
        {"level", [this] { driver.press("5"); }},
        {"shop", [this] { driver.press("btnShop"); }},
        {"lives", [] { NoMoreLivesDialog::getInstance().show(); }},
        {"competition",
         [] {
             PellSocApi::APP_GROUP_URL = "https://group.example";
             CompetitionDialog::setParam(rt::Value::record({{"time", "1"}, {"text", "Pumpkins!"}}));
         }},
        {"gift and completed location", [] {
             rt::make<GiftContentDialog>(rt::Value::record())->show();
             EpisodeCompletedDialog::getInstance().show();
         }}};
    for (const auto& [name, request] : requests) {
        request();
        driver.run(0.2);
        driver.pressKey("back");
        driver.run(3);
        ASSERT_TRUE(Display::isMenu());
        EXPECT_FALSE(Dialog::hasAnyDialog()) << "a window of the map must not open on the main menu: " << name;
        enterMap();
    }
    driver.run(4);
    std::string told;
    for (const auto& window : Dialog::queue()) told += drive::className(*window) + " ";
    EXPECT_EQ(told, "GiftContentDialog EpisodeCompletedDialog ")
        << "the windows about gifts and completed locations must stay in the queue";
}

TEST_F(MapPanelTest, MapRespondsEvenIfPlayerLeavesAndReturnsQuickly) {
    openMapAsGuest(5);
    press("5", 0.2);
    driver.pressKey("back");
    press("btnPlay", 3);
    EXPECT_NO_THROW(driver.touchPoint("5"));
}
