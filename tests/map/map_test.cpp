#include "map/MapTest.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "data/Userlevels.h"
#include "level/BubbleMain.h"
#include "level/Game.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/SettingsPanelMobile.h"
#include "play/PlayedLevel.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "social/FriendsManager.h"
#include "toolkit/Root3d.h"

#include <random>

using namespace hollyfen;

namespace {

constexpr double frameSeconds = 1.0 / 60;
constexpr rt::Point screenCentre{540, 960};

int requestedLevel() { return Connection::levelData["id"].integer(); } // the level whose data the server has sent last; 0: none
int shownStarCount(drive::Driver& driver, int level) {
    const auto* const row = dynamic_cast<rt::Sprite*>(driver.find("stars_" + std::to_string(level)));
    return row ? row->childCount() : 0;
}
rt::Point markerPositionAt(int level) { return Map::getInstance().getMapLevelByID(level)->position() + rt::Point{36, -35}; }

std::string loadedLocationsText(drive::Driver& driver) {
    std::string names;
    for (const rt::DisplayObjectPtr& holder : dynamic_cast<rt::Sprite&>(*driver.find("mapBG")).childList())
        names += holder->name().back();
    return names;
}

} // namespace

// -- level buttons

TEST_F(MapTest, LevelButtonsShowProgressAndStars) {
    startAsGuest(6);
    const int scores[] = {1, Game::getLevelById(2)["scoreTargets"].items()[1].integer() - 1,
                          Game::getLevelById(3)["scoreTargets"].items()[1].integer(),
                          Game::getLevelById(4)["scoreTargets"].items()[2].integer()};
    for (int level = 1; level <= 4; ++level) Userlevels::getLevelById(level).set("score", scores[level - 1]);
    Userlevels::saveLevelRecord(6, 5000);
    Userlevels::saveLevelRecord(9, 5000);
    enterMap();
    for (const auto& [level, stars] : {std::pair{1, 1}, {2, 1}, {3, 2}, {4, 3}, {6, 0}, {9, 0}})
        EXPECT_EQ(shownStarCount(driver, level), stars) << "wrong number of stars on level " << level;
    const auto icon = [](int level) {
        for (const rt::DisplayObjectPtr& each : map().lvlIcons->childList())
            if (each->name().ends_with("_" + std::to_string(level))) return each->name();
        return std::string();
    };
    EXPECT_TRUE(icon(5).ends_with("_select_5"));
    EXPECT_TRUE(icon(6).ends_with("_unlock_6"));
    EXPECT_TRUE(icon(7).ends_with("_lock_7"));
    EXPECT_FALSE(map().getMapLevelByID(0));
    EXPECT_FALSE(map().getMapLevelByID(121));

    Userlevels::saveLevelRecord(2, 5000);
    map().updateLevelButton(2);
    const auto& row = dynamic_cast<rt::Sprite&>(*driver.find("stars_2"));
    driver.run(1.9);
    EXPECT_EQ(row.childAt(0)->alpha(), 1) << "the first star was visible before, so it must not appear again with an animation";
    EXPECT_GT(row.childAt(1)->alpha(), 0);
    EXPECT_EQ(row.childAt(2)->alpha(), 0);
    map().setNewStatusLevels();
    EXPECT_EQ(row.childAt(2)->alpha(), 0) << "an update of the level buttons must not end the animation of the stars";
    press("3", 3);
    EXPECT_TRUE(isVisible("star2") && !isVisible("star3")) << "the level's window must show the same number of stars as the map";
}

TEST_F(MapTest, FinalLevelShowsItsStarsAfterAWin) {
    openMapAsGuest(120);
    EXPECT_TRUE(driver.find("boss_unlock_120"));
    Userlevels::saveLevelRecord(120, 5000);
    map().updateLevelButton(120);
    EXPECT_TRUE(driver.find("boss_select_120"));
    EXPECT_EQ(shownStarCount(driver, 120), 3);
    EXPECT_LT(driver.find("marker")->y(), markerPositionAt(120).y) << "the marker must not hide the stars";
}

TEST_F(MapTest, ShortTapOpensAnUnlockedLevel) {
    openMapAsGuest(18);
    Connection::levelData = {};
    press("19");
    const rt::Point button = driver.touchPoint("17");
    driver.hold(button);
    driver.run(0.3);
    driver.release(button);
    driver.swipe(button, button + rt::Point{0, 100}, 0.1);
    driver.run(1);
    EXPECT_EQ(requestedLevel(), 0);

    press("17", 1.2);
    EXPECT_EQ(requestedLevel(), 17);
    EXPECT_EQ(Main::player.currentLevel(), 17);
    EXPECT_EQ(Root3dAsset::mapBlurIndex, 2);
    EXPECT_TRUE(Map::IS_LEVEL_INFO_SHOWN);
}

TEST_F(MapTest, FingerThatRemainsAfterAPinchOnlyDragsTheMap) {
    openMapAsGuest(50);
    Connection::levelData = {};
    const auto touch = [](int finger, rt::TouchPhase phase, rt::Point at) {
        rt::stage().touch(finger, phase, at);
        rt::app().step();
    };
    for (const auto& [under, way] : {std::pair{"48", 0.0}, {"48", 60.0}, {"marker", 0.0}}) {
        const rt::Point thumb = driver.touchPoint(under);
        touch(1, rt::TouchPhase::Began, screenCentre);
        touch(2, rt::TouchPhase::Began, thumb);
        touch(1, rt::TouchPhase::Moved, screenCentre + rt::Point{0, 100});
        touch(1, rt::TouchPhase::Ended, screenCentre + rt::Point{0, 100});
        const double before = map().y();
        for (const double share : {0.5, 1.0})
            if (way > 0) touch(2, rt::TouchPhase::Moved, thumb - rt::Point{0, share * way});
        touch(2, rt::TouchPhase::Ended, thumb - rt::Point{0, way});
        driver.run(1.2);
        EXPECT_EQ(requestedLevel(), 0);
        EXPECT_EQ(map().y() < before, way > 0);
    }
}

TEST_F(MapTest, TappingPlayerMarkerOpensCurrentLevel) {
    openMapAsGuest(5);
    Main::player.life = 0;
    press("marker", 2);
    EXPECT_TRUE(NoMoreLivesDialog::isOnScreen());
    EXPECT_FALSE(Map::IS_LEVEL_INFO_SHOWN);
    press("close_button", 2);
    Main::player.life = 1;
    press("marker", 1.2);
    EXPECT_EQ(requestedLevel(), 5);
}

TEST_F(MapTest, PlayerMarkerCanBeTappedBeforePhotoLoads) {
    world.setServerCondition({world::Condition::Silent}, "pictures");
    openMapAs({.level = 5, .friends = 6});
    press("marker", 1.2);
    EXPECT_EQ(requestedLevel(), 5);
}

TEST_F(MapTest, MapStaysUsableIfServerRefusesToOpenLevel) {
    openMapAs({.level = 5});
    world.setCommandAnswer("level_top", R"({"new_game": "no_life"})");
    press("4", 2);
    EXPECT_FALSE(Map::IS_LEVEL_INFO_SHOWN);
    world.setResponse("level_top");
    press("3", 1.2);
    EXPECT_EQ(requestedLevel(), 3);
}

TEST_F(MapTest, NewLevelAppearsOnMapWhenOpenWindowCloses) {
    openMapAs({.level = 5});
    BuySeedsPopup::instance().show();
    driver.run(2);
    myAccount()["user"].set("level", 6);
    Connection::syncPlayerData();
    driver.run(2);
    EXPECT_FALSE(map().getMapLevelByID(6)->enabled);
    driver.pressKey("back");
    driver.run(2);
    EXPECT_TRUE(map().getMapLevelByID(6)->enabled);
}

// While a level's data is loading, the spinner blocks the screen. In this test, the response to another request hides the spinner
// too early.
TEST_F(MapTest, OnlyTheLastTappedLevelOpens) {
    openMapAs({.level = 5});
    for (const double late : {7, 9}) { // a response after 7 seconds is accepted; after 9 seconds, the request has timed out
        world.setServerCondition({world::Condition::Late, 2}, "save");
        world.setServerCondition({world::Condition::Late, late}, "game");
        Connection::sendSaveToMobServer();
        press("4", 3);
        driver.pressKey("back");
        driver.run(1);
        press("btnPlay", 2);
        press("3");
        for (int tenths = 0; tenths < 400 && !LevelInfoDialog::existingInstance(); ++tenths) driver.run(0.1);
        EXPECT_EQ(requestedLevel(), 3) << "level 3 must open if the server responds after " << late << " seconds";
        driver.run(1);
        driver.pressKey("back");
        driver.run(30);
    }
}

// -- scrolling

TEST_F(MapTest, ScrollingStopsExactlyAtItsTarget) {
    openMapAsGuest(50);
    const double start = 2000;
    map().mapGo(start, map().x(), true);
    map().mapGo(start + 100, map().x());
    for (const double way : {17, 31, 43}) {
        driver.run(frameSeconds);
        EXPECT_EQ(map().y() - start, way);
    }
    driver.run(1);
    EXPECT_EQ(map().y() - start, 100);

    // This swipe is so slow that it moves the map by less than one unit per game step.
    driver.swipe({40, 1000}, {40, 1000 - 100 * Root3d::instance->scaleX()}, 3);
    driver.run(1);
    EXPECT_NEAR(map().y(), start, 0.01);
}

TEST_F(MapTest, OnlyLocationsNearTheScreenAreCreated) {
    openMapAsGuest(120);
    map().mapGo(1e6, 0, true);
    EXPECT_NEAR(map().y(), 8 * 760 + 168.9, 0.1);
    EXPECT_EQ(loadedLocationsText(driver).substr(0, 2), "98");
    EXPECT_TRUE(map().getMapLevelByID(120)->hasIcon());
    EXPECT_FALSE(map().getMapLevelByID(60)->hasIcon());
    map().updateMapBounds();
    map().mapGo(1e6, 0, true);
    EXPECT_EQ(map().y(), 8 * 760 + 280) << "after a change of the screen size, the player must be able to scroll further up";

    map().mapGo(0, 0);
    driver.run(2);
    EXPECT_NEAR(map().y(), Dim::H_S / Dim::mapScale, 1);
    EXPECT_TRUE(loadedLocationsText(driver).ends_with("1"));
    EXPECT_LE(loadedLocationsText(driver).size(), 2u);
    EXPECT_FALSE(map().getMapLevelByID(120)->getTextField());
    EXPECT_EQ(map().lvlShines->childCount(), map().lvlBacks->childCount());

    map().mapGoToCurrentLevel(true);
    EXPECT_EQ(map().getMapLevelByID(120)->shineContainer->childCount(), 1)
        << "the beam of light must be visible on the player's level again";
}

TEST_F(MapTest, PointBetweenFingersStaysInPlaceDuringPinch) {
    openMapAsGuest(50);
    map().mapGo(map().y() - 500, map().x(), true);
    // The finger moves away from the thumb in small steps until the maximum zoom is exceeded, and then back.
    const rt::Point thumb = screenCentre - rt::Point{0, 100}, way{0.4, 1};
    rt::Point finger = screenCentre + rt::Point{0, 100};
    rt::stage().touch(1, rt::TouchPhase::Began, thumb);
    rt::stage().touch(2, rt::TouchPhase::Began, finger);
    const rt::Point held = map().toLocal(screenCentre);
    for (int step = 0; step < 600; ++step) {
        finger = finger + way * (step < 300 ? 1 : -1);
        rt::stage().touch(2, rt::TouchPhase::Moved, finger);
        ASSERT_LT((map().toGlobal(held) - (thumb + finger) * 0.5).length(), 1)
            << "the map has moved away from the fingers at a zoom of " << Dim::mapScale;
    }
}

TEST_F(MapTest, MapFillsTheScreenAtEveryZoom) {
    openMapAsGuest(2);
    for (const auto& [width, height] : {std::pair{1080, 1920}, {1920, 1080}, {1080, 2520}}) {
        driver.resize(width, height);
        driver.run(1);
        const auto clouds = [this] { return driver.find("clouds")->boundsIn(rt::stage()).bottom(); };
        const double before = clouds();
        driver.pinch({width / 2.0, height / 2.0}, 1.001);
        EXPECT_NEAR(clouds(), before, 5);
        for (const double factor : {3.0, 0.3}) {
            for (const double corner : {-1e6, 1e6}) {
                map().mapGo(corner, corner, true);
                driver.pinch({width / 2.0, height / 2.0}, factor);
                const rt::Rect pictures = driver.find("mapBG")->boundsIn(rt::stage());
                EXPECT_EQ(pictures.grown(2).intersected({0, 0, double(width), double(height)}).width, width);
                EXPECT_GE(pictures.bottom() + 2, height);
                EXPECT_LE(driver.find("clouds")->boundsIn(rt::stage()).top(), 0);
            }
            EXPECT_EQ(Dim::mapScale, factor > 1 ? Dim::maxMapScale : Dim::minMapScale);
            EXPECT_TRUE(map().lvlNums->isVisible()) << "the numbers on the level buttons must be visible";
        }
    }
}

// -- the marker's walk

TEST_F(MapTest, PlayerMarkerMovesToNextLevelAfterWin) {
    openMapAsGuest(20);
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(20), .amulets = rt::Value::record()});
    driver.run(5);
    BubbleMain::getInstance()->gameState->score = 100;
    BubbleMain::getInstance()->endGame(BubbleMain::END_GAME_WIN);
    for (int second = 0; second < 30 && !LevelCompletedResultsDialog::isOnScreen(); ++second) driver.run(1);
    driver.run(4);
    EXPECT_FALSE(rt::clock().contains(Map::animationClock())) << "the map's animations must stop while a window is open";
    driver.press("close_button");
    for (int frames = 0; frames < 300 && map().curLevel->numberLevel() == 20; ++frames) driver.run(frameSeconds);
    const rt::DisplayObject& marker = *driver.find("marker");
    const rt::Point view = map().position();

    driver.run(0.5);
    EXPECT_EQ(marker.position(), markerPositionAt(20));
    EXPECT_TRUE(Map::playerAvaIsMoving);
    driver.run(0.5);
    EXPECT_NEAR(marker.x(), (markerPositionAt(20).x + markerPositionAt(21).x) / 2, 1);
    EXPECT_FALSE(map().isTouchable());
    driver.run(0.5 - frameSeconds);
    EXPECT_FALSE(Map::IS_LEVEL_INFO_SHOWN);
    driver.run(frameSeconds);
    EXPECT_EQ(marker.position(), markerPositionAt(21));
    EXPECT_TRUE(Map::IS_LEVEL_INFO_SHOWN);
    driver.run(2.5);
    EXPECT_EQ(requestedLevel(), 21);
    EXPECT_TRUE(LevelInfoDialog::isOnScreen());
    EXPECT_EQ(map().position(), view) << "the map must not scroll away from the level that the player has won";
}

TEST_F(MapTest, NextLevelDialogOpensAfterOtherWindowsClose) {
    openMapAsGuest(20);
    for (const bool chooses : {false, true}) {
        Main::player.setLevel(Main::player.level() + 1);
        map().updateMap();
        driver.run(1);
        press("panelSeeds/btnAdd", 3);
        EXPECT_TRUE(BuySeedsPopup::isOnScreen() && !LevelLoadingPanel::shownWithoutCook);
        press("close_button", 0.8);
        if (chooses) press("20", 2);
        driver.run(2);
        EXPECT_EQ(requestedLevel(), chooses ? 20 : 21);
        press("close_button", 3);
        EXPECT_FALSE(Dialog::hasAnyDialog());
    }
}

TEST_F(MapTest, NewLocationGetsItsDecorationsImmediately) {
    openMapAsGuest(15);
    Main::player.setLevel(16);
    map().updateMap();
    EXPECT_TRUE(driver.find("map_loc2/boss"));
    EXPECT_FALSE(driver.find("map_loc1/boss"));
    EXPECT_TRUE(driver.find("map_loc1/waypoint"));
}

TEST_F(MapTest, LeavingTheMapStopsThePlayerMarker) {
    openMapAsGuest(3);
    for (const double seconds : {0.2, 1.0}) {
        const int level = Main::player.level() + 1;
        Connection::levelData = {};
        Main::player.setLevel(level);
        map().updateMap();
        driver.run(seconds);
        driver.pressKey("back");
        driver.run(frameSeconds);
        ASSERT_TRUE(Display::isMenu());
        Display::switchScreen(Display::MAP_SCREEN);
        EXPECT_EQ(driver.find("marker")->position(), markerPositionAt(level));
        EXPECT_TRUE(Dim::autoOrient);
        driver.run(3);
        EXPECT_EQ(requestedLevel(), 0);
        const double before = map().x();
        driver.swipe({500, 300}, {600, 300});
        EXPECT_NE(map().x(), before);
    }
}

// Opens and leaves the map several times, and does random things on the map. The environment variable MAP_VISITS sets how often
// the map is opened.
TEST_F(MapTest, MapStaysUsableWithASlowServer) {
    const char* const wanted = std::getenv("MAP_VISITS");
    std::mt19937 chance(7);
    const auto aWhile = [&] { driver.run(double(chance() % 25) * frameSeconds); };
    startLoggedIn({.level = 20, .friends = 30});
    world.setServerCondition({world::Condition::Late, 0.2}, "game");
    world.setServerCondition({world::Condition::Late, 0.05}, "pictures");
    for (int visit = 0; visit < (wanted ? std::stoi(wanted) : 8); ++visit) {
        Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = int(chance() % 2) * 5});
        driver.run(0.2);
        for (int deed = 0; deed < 2; ++deed) {
            switch (chance() % 5) {
            case 0: Map::showLevelInfo("19"); break;
            case 1: map().onFriendsLoaded(); break;
            case 2: map().mapOpen(); break;
            case 3: driver.swipe(screenCentre, screenCentre - rt::Point{0, 900}, 0.1); break;
            default: driver.pinch(screenCentre, chance() % 2 ? 1.3 : 0.7);
            }
            aWhile();
        }
        Display::getInstance().initSplash();
        Display::unfreezeAll();
        aWhile();
    }
    world.setServerCondition({}, "game");
    driver.run(10);
    for (int tries = 0; tries < 10 && Dialog::hasAnyDialog(); ++tries) {
        driver.pressKey("back");
        driver.run(2);
    }
    Main::player.setCurrentLevel(20);
    enterMap();
    press("btnSettings");
    EXPECT_TRUE(Main::settingsPanelInstance->panelShown);
    press("20", 1.2);
    EXPECT_EQ(requestedLevel(), 20);
}

// -- friends

TEST_F(MapTest, FriendsStuckOnALevelAskForHelp) {
    startLoggedIn({.level = 20, .friends = 6});
    const SocApiUsers& friends = FriendsManager::instance().appFriends();
    const int levels[] = {19, 19, 19, 19, 0, 121};
    for (std::size_t i = 0; i < friends.size(); ++i) friends[i]->level = levels[i];
    friends[0]->isStuckOnLevel = friends[1]->isStuckOnLevel = true;
    Main::isNeedLoadFriendsOnMap = false; // otherwise, the map would load the friends and overwrite their levels
    enterMap();
    const auto avatar = [&friends](std::size_t i) { return "friend_" + friends[i]->network_id; };
    EXPECT_EQ(dynamic_cast<rt::Sprite&>(*driver.find("mapChips")).childCount(), 2);
    EXPECT_TRUE(isVisible(avatar(2)));
    EXPECT_FALSE(isVisible(avatar(2) + "/web"));
    EXPECT_FALSE(driver.find(avatar(3)));

    EXPECT_TRUE(showsText("Help me!"));
    driver.run(5);
    EXPECT_FALSE(showsText("Help me!"));
    driver.run(5);
    EXPECT_TRUE(showsText("Help me!"));

    for (const std::size_t helped : {1u, 0u}) {
        EXPECT_TRUE(isVisible(avatar(helped) + "/web"));
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::UNJAMMED_FRIEND,
                                                 rt::Value::record({{"id", friends[helped]->network_id}}));
        EXPECT_FALSE(isVisible(avatar(helped) + "/web"));
    }
    driver.run(5);
    EXPECT_FALSE(showsText("Help me!"));
}

TEST_F(MapTest, SpeechBubbleStaysInsideTheScreen) {
    driver.resize(1080, 1920);
    startLoggedIn({.level = 11, .friends = 1});
    SocApiUser& stuck = *FriendsManager::instance().appFriends()[0];
    stuck.level = 11;
    stuck.isStuckOnLevel = true;
    Main::isNeedLoadFriendsOnMap = false;
    enterMap();
    const rt::DisplayObject &bubble = *driver.find("bubble"), &web = *driver.find("web");
    EXPECT_LT(bubble.x(), web.x());

    map().mapGo(map().y(), -web.boundsIn(map()).left(), true); // scrolls until the friend is at the left edge of the screen
    driver.run(frameSeconds);
    EXPECT_GE(bubble.boundsIn(rt::stage()).left(), 0);
}

TEST_F(MapTest, HelpReachesFriendEvenIfPlayerLeavesMap) {
    const world::Player who{.level = 20, .friends = 3};
    world::addPlayer(world, who);
    for (const char* const id : {"100002", "100003"}) world::account(world, who.network, id).set("jammed", true);
    openMapAs(who);
    press("call_100002", 6);
    EXPECT_EQ(accountOf("100002")["helped_by"].text(), who.id);
    EXPECT_FALSE(isVisible("friend_100002/web"));

    press("friend_100003", 1.5);
    Display::getInstance().initSplash();
    Display::switchScreen(Display::MAP_SCREEN); // destroys the friend's picture while the spider's web on the picture fades out
    driver.run(6);
    EXPECT_EQ(accountOf("100003")["helped_by"].text(), who.id);
    EXPECT_FALSE(isVisible("friend_100003/web"));
}
