#include "play/GameTest.h"
#include "runtime/data/Census.h"

#include "assets/AssetsLoader.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleMain.h"
#include "level/Game.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "map/Map.h"
#include "map/SettingsPanelMobile.h"
#include "notices/SyncDialog.h"
#include "notices/UrgentUpdateDialog.h"
#include "play/PlayedLevel.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "shop/wheel/WheelDialog.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"
#include "world/AssetHost.h"

#include <filesystem>
#include <fstream>
#include <sys/wait.h>

using namespace hollyfen;

namespace {

// Reads the flag "activated" from the disk. If the game ends while this flag is "1", the next run of the game reports a crash.
std::string savedActivatedFlag() {
    rt::closeDataStores();
    return SharedManager::getSetting(SharedManager::KEY_COOKIES, "activated").text();
}

} // namespace

TEST_F(GameTest, GameStartsOnSmallScreenWithoutAssetServer) {
    driver.resize(480, 800);
    ASSERT_EXIT((start(), driver.quit(), std::_Exit(HasFailure())), testing::ExitedWithCode(0), "");
    driver.resize(800, 480);
    AssetsLoader::assetHostSettings().configAddress = "http://127.0.0.1:1/config.json"; // there is no server at this address
    start();
    EXPECT_FALSE(Dim::HD);
    EXPECT_TRUE(rt::storage().exists("version.xml"));
}

TEST_F(GameTest, PlayerIsWarnedIfStorageFolderIsNotWritable) {
    const std::string file = std::exchange(driver.options.storageFolder, driver.options.storageFolder + "/game");
    // Create a file with the name of the game's folder, so that the game cannot save anything, even if the test runs as root.
    std::ofstream(file) << "no folder";
    driver.start();
    driver.run(8);
    ASSERT_EQ(driver.fakeDevice.systemServices->alerts.size(), 1u);
    EXPECT_NE(driver.fakeDevice.systemServices->alerts[0].message.find(driver.options.storageFolder), std::string::npos);
    driver.answerAlert("OK");
    driver.run(1);
    EXPECT_FALSE(driver.isRunning());
    driver.options.storageFolder = file;
}

TEST_F(GameTest, StartLoadsDataAndAssets) {
    driver.options.arguments = {"referrer=letter", "https://example.org/gift?reward=5&sig_reward=secret"};
    start();
    EXPECT_EQ(Main::MAX_LVL_AVAILABLE, 120);
    EXPECT_EQ(Main::MAX_LOC_AVAILABLE, 8);
    EXPECT_EQ(rt::storage().read("version.xml"),
              rt::programFiles().read("host/data/" + VersionGame::appVersionString() + "/AND_HD/version.xml"));
    EXPECT_TRUE(Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS)->has("icon_addLife"));
    EXPECT_EQ(savedActivatedFlag(), "1") << "if the game ends in the foreground, the next run must detect a crash";

    EXPECT_EQ(Connection::invokeArguments, driver.options.arguments[1]);
    Log::writeBufferToFile();
    EXPECT_EQ(rt::storage().read("log.txt")->find("secret"), std::string::npos);
}

TEST_F(GameTest, GoingToBackgroundDuringLoadingClearsCrashFlag) {
    driver.start();
    driver.run(2);
    ASSERT_TRUE(HollyfenLauncherMobile::isLoading());
    EXPECT_EQ(savedActivatedFlag(), "1") << "if the game ends in the foreground, the next run must detect a crash";
    driver.sendToBackground();
    EXPECT_EQ(savedActivatedFlag(), "0");
    driver.bringToForeground();
    driver.run(1.5);
    EXPECT_EQ(savedActivatedFlag(), "1");
    driver.sendToBackground();
    EXPECT_EQ(savedActivatedFlag(), "0");
}

TEST_F(GameTest, NoMusicStartsWhileGameIsInBackground) {
    driver.start();
    driver.run(2);
    driver.sendToBackground();
    for (int second = 0; second < 30 && !isReady(); ++second) driver.run(1);
    EXPECT_TRUE(isReady());
    EXPECT_FALSE(rt::app().isEngineRunning());
    EXPECT_EQ(rt::sound().musicName(), "");
    driver.bringToForeground();
    driver.run(2);
    EXPECT_TRUE(rt::app().isEngineRunning());
    EXPECT_EQ(rt::sound().musicName(), "map");
    driver.press("btnPlay");
}

TEST_F(GameTest, CleanExitSavesSettingsAndClearsTheCrashFlag) {
    start();
    SoundManager::turnSoundOnOff();
    Main::instance->close();
    driver.run(0.1);
    EXPECT_EQ(savedActivatedFlag(), "0");
    EXPECT_EQ(SharedManager::getSetting(SharedManager::KEY_COOKIES, "sound").text(), "no");
}

// Kills the game immediately after the player has reached the targets of a level.
TEST_F(GameTest, WinIsKeptEvenIfGameIsKilled) {
    for (int level = 1; level <= 2; ++level) {
        const pid_t game = fork();
        if (game == 0) {
            start();
            driver.press("btnPlay");
            driver.run(3);
            if (level > 1) driver.press(std::to_string(level));
            driver.run(2);
            if (LevelInfoDialog::isOpen()) driver.press("btnPlay");
            const LevelPlayer player;
            // When the targets are reached, level 1 ends, but level 2 continues with the bonus round (MegaHarvest).
            for (int wait = 0; wait < 3000 && !(player.hasLevel() && (player.hasEnded() || MegaHarvest::isActive())); ++wait) {
                if (player.hasLevel() && player.isOpen()) player.makeGoodMove();
                driver.run(0.1);
            }
            _exit(0);
        }
        waitpid(game, nullptr, 0);
    }
    start();
    EXPECT_EQ(Main::player.level(), 3);
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1) << "the player must get the free booster for this win";
    driver.press("btnPlay");
    driver.run(5);
    EXPECT_TRUE(BoosterUnlockedDialog::isOpen()) << "a window must announce the free booster";
}

TEST_F(GameTest, MissingAssetFileIsDownloadedAgain) {
    start();
    driver.quit();
    std::filesystem::remove(driver.options.storageFolder + "/android/HD/map_loc7_blur.xml");
    start();
    EXPECT_TRUE(rt::storage().exists("android/HD/map_loc7_blur.xml"));
}

TEST_F(GameTest, DamagedAssetFileIsDownloadedAgain) {
    start();
    const std::filesystem::path folder = driver.options.storageFolder + "/android/HD/";
    const auto damage = [&](const char* atlas) { std::filesystem::resize_file(folder / (std::string(atlas) + ".astc"), 1000); };
    damage(Root3dAsset::ATLAS_CAULDRON);
    EXPECT_FALSE(Root3dAsset::getAtlas(Root3dAsset::ATLAS_CAULDRON));
    driver.quit();
    start();
    EXPECT_TRUE(Root3dAsset::getAtlas(Root3dAsset::ATLAS_CAULDRON));

    damage(Root3dAsset::ATLAS_CRYSTALS_MAIN);
    driver.press("btnPlay");
    for (int second = 0; second < 30 && !Display::getInstance().game; ++second) driver.run(1);
    ASSERT_TRUE(Display::getInstance().game);
    EXPECT_TRUE(Root3dAsset::getAtlas(Root3dAsset::ATLAS_CRYSTALS_MAIN));
    EXPECT_TRUE(rt::storage().exists("version.xml"));
}

TEST_F(GameTest, BrokenDownloadIsRetriedWithGrowingDelay) {
    AssetHost host;
    const std::string shelf = "/data/1.3.60//AND_HD/", broken = "CloudsSprite.zip",
                      own = "host/data/" + VersionGame::appVersionString() + "/AND_HD/";
    for (const std::string& file : rt::programFiles().list(own)) host.serve(shelf + file, *rt::programFiles().read(own + file));
    host.serve(shelf + broken, AssetHost::createArchive("android/HD/CloudsSprite.astc", "no picture"));
    AssetsLoader::assetHostSettings().directory = "1.3.60";
    AssetsLoader::assetHostSettings().configAddress = host.url("/config.json");
    AssetsLoader::assetHostSettings().defaultHostAddress = host.url("/data");
    driver.start();
    for (int second = 0; second < 60; ++second) driver.run(1);
    EXPECT_FALSE(Main::instance);
    EXPECT_GE(host.downloadCount(broken), 3);
    EXPECT_LE(host.downloadCount(broken), 6);
    host.serve(shelf + broken, *rt::programFiles().read(own + broken));
    for (int second = 0; second < 80 && !isReady(); ++second) driver.run(1);
    EXPECT_TRUE(isReady());
}

TEST_F(GameTest, PortraitScreenIs760UnitsWide) {
    start();
    for (const int width : {390, 420, 767, 1081, 1440}) {
        driver.resize(width, width * 2);
        driver.run(0.2);
        EXPECT_EQ(Dim::W_S, 760) << "the screen is " << width << " pixels wide";
    }
    driver.resize(1080, 1920);
    driver.run(0.2);
    EXPECT_EQ(Dim::H_S, 1351);
    EXPECT_DOUBLE_EQ(Dim::guiScale, 0.59375);
    driver.resize(1920, 1080);
    driver.run(1 / 60.0);
    EXPECT_FALSE(rt::stage().isVisible()) << "after a rotation, the stage must be hidden until the new layout is ready";
    driver.run(0.2);
    EXPECT_TRUE(rt::stage().isVisible());
    EXPECT_EQ(Dim::W_S, 1266);
    EXPECT_EQ(Dim::H_S, 712);
}

TEST_F(GameTest, LivesRefillInBackgroundAndDuringDeviceSleep) {
    start();
    struct {
        int lives, secondsToNextLife, secondsAway, expectedLives, expectedSecondsToNextLife;
        bool isDeviceAsleep = false;
    } constexpr cases[] = {{3, 100, 3100, 5, 0},
                           {4, 100, 1700, 5, 1400},
                           {1, 1500, 60, 1, 1440},
                           {1, 1500, 60, 1, 1440, true},
                           {0, 1500, 28'800, 5, 1200, true}};
    for (const auto& given : cases) {
        rt::Value user = Connection::load()["user"];
        user.set("life", given.lives);
        user.set("life_time", Timestamp::serverTime() - User::DEFAULT_LIFE_REFILL_TIME + given.secondsToNextLife);
        Map::updateLivesFromSave();
        if (given.isDeviceAsleep) {
            rt::app().step(rt::ticks(given.secondsAway));
        } else {
            driver.sendToBackground();
            driver.run(given.secondsAway);
            driver.bringToForeground();
        }
        EXPECT_EQ(Main::player.life, given.expectedLives);
        EXPECT_EQ(Main::player.timeLeftForNewLife(), given.expectedSecondsToNextLife);
        driver.run(1);
    }
}

TEST_F(GameTest, LifeCountdownContinuesWhenGameGoesToBackground) {
    start();
    rt::Value save = Connection::load(), user = save["user"];
    user.set("life", 1);
    user.set("life_time", Timestamp::serverTime());
    Connection::save(save);
    Main::player.life = 1;
    Main::player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    driver.run(1200);
    driver.sendToBackground();
    driver.run(2400);
    driver.bringToForeground();
    EXPECT_EQ(Main::player.life, 3);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 3);
}

TEST_F(GameTest, MapCanBeLeftDuringScreenRotation) {
    start();
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(2);
    driver.resize(1920, 1080);
    driver.run(1 / 60.0);
    driver.pressKey("back");
    driver.run(1);
    EXPECT_TRUE(Display::isMenu());
    EXPECT_TRUE(rt::stage().isVisible());

    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(1);
    driver.pressKey("back");
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(0.5);
    driver.pressKey("back");
    EXPECT_TRUE(Display::isMap()) << "a second key press within 750 ms must be ignored";
}

TEST_F(GameTest, BackKeyIsIgnoredDuringBlockingOperations) {
    start();
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(2);
    for (bool* const busy :
         {&LevelLoadingPanel::onScreen, &LevelLoadingPanel::shownWithoutCook, &HelperHF::onScreen,
          &HelperHF::onScreenSessionHelper, &UrgentUpdateDialog::needUpdate, &SyncDialog::isSync, &WheelDialog::isRoll,
          &StartLevelOnTime::onScreenLvOnTime, &MegaHarvest::getInstance().megaHarvester, &MegaHarvesterPanel::PanelOnScreen}) {
        *busy = true;
        driver.pressKey("back");
        driver.run(1);
        EXPECT_TRUE(Display::isMap());
        *busy = false;
    }
    driver.pressKey("back");
    EXPECT_TRUE(Display::isMenu());
}

TEST_F(GameTest, BackAndMenuKeysOpenAndCloseWindows) {
    start();
    for (const bool open : {true, false}) {
        driver.pressKey("back");
        driver.run(2);
        EXPECT_EQ(Dialog::hasAnyDialog(), open);
        if (!open) continue;
        driver.pressKey("menu");
        driver.run(2);
        EXPECT_FALSE(Main::settingsPanelInstance->panelShown) << "the settings panel must not open behind a window";
    }
    for (const bool open : {true, false}) {
        driver.pressKey("menu");
        driver.run(2);
        EXPECT_EQ(Main::settingsPanelInstance->panelShown, open);
    }
}

TEST_F(GameTest, LeavingLoadingScreenCancelsTheLevel) {
    start();
    rt::Value level = Game::getLevelById(1);
    level.set("id", 1);
    Display::switchScreen(Display::GAME_SCREEN, {.delayFrames = 60, .level = level, .amulets = rt::Value::record()});
    driver.run(0.5);
    Display::switchScreen(Display::MENU_SCREEN);
    driver.run(4);
    EXPECT_TRUE(Display::isMenu());
    EXPECT_FALSE(Display::getInstance().game);
}

TEST_F(GameTest, SwitchingBetweenScreensLeaksNoResources) {
    start();
    rt::Value level = Game::getLevelById(1);
    level.set("id", 1);
    const auto around = [&] {
        Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = 5});
        driver.run(1);
        Display::switchScreen(Display::GAME_SCREEN, {.delayFrames = 10, .level = level, .amulets = rt::Value::record()});
        driver.run(4);
        EXPECT_TRUE(Display::getInstance().game);
        Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = 5});
        driver.run(1);
        Display::switchScreen(Display::MENU_SCREEN);
        driver.run(1);
    };
    const auto state = [&] {
        driver.run(10); // wait until all temporary objects have been destroyed
        return fmt::format("{} listeners, {} timers, {} textures\n{}", rt::census::listenerCount(), rt::census::timerCount(),
                           rt::census::textureCount(), driver.objectTree());
    };
    around();
    const std::string before = state();
    for (int i = 0; i < 12; ++i) around();
    EXPECT_EQ(state(), before);
    EXPECT_FALSE(Main::settingsPanelInstance->isDisposed());
}
