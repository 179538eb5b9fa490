#include "app/SimulatedPlayer.h"
#include "shop/GameRun.h"

#include "data/UserBoosters.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/MinerField.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Time.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "tutorial/HelperHF.h"

using namespace hollyfen;

namespace {

constexpr int timedLevel = 6, bossLevel = 10, questLevel = 16;
constexpr int morning = 9, noon = 12;

// Describes everything that must survive a restart of the game. The number of lives is missing, because it changes over time.
std::string possessionsText() {
    std::string text =
        fmt::format("{} level {} gold {} boosters", PellSocApi::network(), Main::player.level(), Main::player.coins());
    for (int booster = 2; booster <= 5; ++booster) text += fmt::format(" {}", std::max(0, UserBoosters::getCountById(booster)));
    const rt::Value save = Connection::load();
    return text + " levels " + rt::json::write(save["levels"]) + " quests " + rt::json::write(save["questsData"]["passedQuests"]);
}

void storePossessions(const GameRun& gameRun) { std::ofstream(gameRun.folder + "/belongings") << possessionsText(); }

void expectSamePossessions(const GameRun& gameRun) {
    std::string noted;
    std::getline(std::ifstream(gameRun.folder + "/belongings"), noted);
    EXPECT_EQ(possessionsText(), noted);
}

// Starts the game on a fixed day, so that the test does not depend on the current date. `hour` is the time of day.
void startAtHour(ShopTest& game, int hour) {
    constexpr double day = 1'800'057'600; // Unix time when the fixed day begins
    game.driver.preparations.push_back([hour] { rt::setWallClock(day + hour * 3600); });
    game.start();
}

// Starts the game offline. There is no store and no social network.
void startOffline(ShopTest& game, int hour) {
    drive::Driver& driver = game.driver;
    driver.preparations.clear();
    driver.fakeDevice.billing->isSupported = driver.fakeDevice.gameServices->isSupported =
        driver.fakeDevice.socialNetwork->isSupported = false;
    driver.network = rt::NetworkAccess::Off;
    startAtHour(game, hour);
    driver.press("btnPlay");
}

struct Journey : SimulatedPlayer {
    GameRun& gameRun;

    Journey(GameRun& run, int hour) : SimulatedPlayer(run.driver), gameRun(run) {
        gameRun.showsLessons = true;
        gameRun.setStock(R"({"settings": {"miner": 1}})");
        startAtHour(gameRun, hour);
        gameRun.driver.run(5);
        gameRun.driver.press("btnPlay");
    }

    void loseDespiteLastChance() {
        const int lives = Main::player.life, gold = Main::player.coins();
        enterLevel(timedLevel);
        playUntil([] { return !HelperHF::hasInstance(); }, "complete the lesson");
        waitForWindow("LevelFailedLastChanceDialog");
        gameRun.press("buy_button", 3);
        EXPECT_TRUE(LevelPlayer().isOpen());
        EXPECT_EQ(Main::player.coins(), gold - 19);
        waitForWindow("LevelFailedLastChanceDialog");
        gameRun.press("close_button");
        waitForWindow("RetryLevelDialog");
        EXPECT_EQ(Main::player.life, lives - 1);
    }

    // Logs in to an account whose level is higher than the guest's level on this device.
    void logIn() {
        gameRun.player = {.level = questLevel, .gold = 100};
        world::addPlayer(gameRun.world, gameRun.player);
        world::sendGift(gameRun.world, "fbm", "100001", gameRun.player.id, rt::Value::record({{"seeds", 25}}));
        gameRun.press("main_button");
        gameRun.press("btnLogin", 10);
        if (canPress("btnSelect")) gameRun.press("btnSelect", 5);
        returnToMap();
        EXPECT_TRUE(PellSocApi::isFb());
        EXPECT_EQ(Main::player.level(), questLevel);
        EXPECT_TRUE(gameRun.driver.find("friend_100001"));
    }

    void expectGoldChange(int more, const std::function<void()>& deed) {
        const int before = Main::player.coins();
        deed();
        returnToMap();
        EXPECT_EQ(Main::player.coins(), before + more);
    }
    void takeGift() {
        gameRun.press("btnMail");
        gameRun.press("gift_1/btnAccept", 3);
        gameRun.press("share_button");
    }
    // Opens a level and presses the heart beside a friend's name. This sends a life to the friend.
    void sendLife() {
        const rt::Value mail = world::account(gameRun.world, "fbm", "100002")["mail_in"];
        const std::size_t before = mail.size();
        gameRun.press(std::to_string(questLevel));
        gameRun.press("top_100002/heart", 3);
        returnToMap();
        ASSERT_EQ(mail.size(), before + 1);
        EXPECT_EQ(mail[before]["user_id"].text(), gameRun.player.id);
        EXPECT_EQ(mail[before]["request_id"].integer(), Connection::FRIEND_REQUEST_SEND_LIFE);
    }
    void buyGold() {
        gameRun.openGoldShop();
        gameRun.press("coins_pack_240/btnBuy", 5);
        EXPECT_EQ(gameRun.finishedOrderCount(), 1);
    }
    void spinWheel() {
        gameRun.world.serverData("wheel").set("next", 4); // the wheel will stop at the prize of 50 gold
        gameRun.press("btnWheel", 3);
        gameRun.press("btnSpin", 9);
        gameRun.press("btnOk");
    }

    void completeButterflyQuest() {
        const auto isDone = [this] { return gameRun.textOf("quests/1/status/text") == "Done"; };
        // The quest asks for 30 butterflies. Each win collects 5.
        for (int game = 0; game < 6 && !isDone(); ++game) winLevel(questLevel);
        ASSERT_TRUE(isDone()) << rt::json::write(Connection::load()["questsData"]);
        expectGoldChange(5, [this] { gameRun.press("quests/1"); });
        EXPECT_EQ(Connection::load()["questsData"]["passedQuests"].size(), 1u);
    }

    // Opens the cells of the mini-game one after the other until a mine explodes.
    void playMiniGame() {
        gameRun.press("mines_btn");
        gameRun.press("close_button", 3); // closes the rules
        gameRun.press("play_btn", 6);
        ASSERT_TRUE(MinesweeperManager::activeGame());
        for (int place = 0; place < 64 && !Dialog::hasAnyDialog(); ++place)
            if (const std::string cell = fmt::format("cell{}{}", place % 8, place / 8); canPress(cell)) gameRun.press(cell, 1);
        returnToMap();
        EXPECT_TRUE(gameRun.world.lastRequest("end_miner_game").commandParameters.has("status"));
    }
};

// Returns the ids of the active quests with their progress.
std::string activeQuestsText() {
    std::string text;
    for (const auto& quest : QuestManager::instance().active_quests()) {
        text += fmt::format("  {}:", quest->quest_id);
        for (const auto& task : quest->complete_conditions)
            text += fmt::format(" {}/{}", task->progress(), task->requiredProgress);
    }
    return text;
}

// Starts new quests and takes the rewards of completed quests. Pays gold to skip quests that the player cannot complete just by
// playing new levels.
void finishOrSkipQuests(SimulatedPlayer& traveller) {
    constexpr int questOfStars = 10, lastLevelOfStars = 45;
    traveller.startQuestsAndTakeRewards();
    for (const auto& quest : QuestManager::instance().active_quests())
        if (quest->firstConditionType() == QuestEvent::USE_BOOSTER ||
            (quest->quest_id == questOfStars && Main::player.level() > lastLevelOfStars))
            QuestManager::buyQuest(quest->quest_id);
    traveller.returnToMap();
    traveller.startQuestsAndTakeRewards();
}

using LongJourney = ShopTest;

} // namespace

TEST(RestartAfterGameWasKilled, ProgressOfEveryFeatureIsKept) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        Journey journey(gameRun, morning);
        for (int level = 1; level <= bossLevel; ++level) {
            if (level == timedLevel) journey.loseDespiteLastChance();
            journey.winLevel(level);
            ASSERT_EQ(Main::player.level(), level + 1);
        }
        EXPECT_EQ(journey.boosterLessonCount, 4);
        journey.logIn();
        journey.expectGoldChange(25, [&] { journey.takeGift(); });
        journey.sendLife();
        journey.expectGoldChange(240, [&] { journey.buyGold(); });
        journey.expectGoldChange(50, [&] { journey.spinWheel(); });
        journey.completeButterflyQuest();
        journey.playMiniGame();
        storePossessions(gameRun);
    });
    if (HasFailure()) return;
    device.runGame([](GameRun& gameRun) {
        Journey(gameRun, noon).returnToMap();
        expectSamePossessions(gameRun);
    });
}

TEST(RestartAfterGameWasKilled, OfflinePlayerCanContinue) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        startOffline(gameRun, morning);
        SimulatedPlayer traveller(gameRun.driver);
        for (const int level : {1, 2, 3}) traveller.winLevel(level);
        EXPECT_EQ(traveller.boosterLessonCount, 1);
        storePossessions(gameRun);
    });
    device.runGame([](GameRun& gameRun) {
        startOffline(gameRun, noon);
        SimulatedPlayer traveller(gameRun.driver);
        traveller.returnToMap();
        expectSamePossessions(gameRun);
        traveller.winLevel(4);
        EXPECT_EQ(Main::player.level(), 5);
        EXPECT_EQ(gameRun.world.requestNames(), "");
    });
}

// This test is disabled because it takes one or two minutes. To run it, use this command:
// game_tests --gtest_also_run_disabled_tests --gtest_filter='LongJourney.*'
TEST_F(LongJourney, DISABLED_OfflineGuestCompletesAllLevelsAndQuests) {
    startOffline(*this, morning);
    SimulatedPlayer traveller(driver);
    const int last = world::highestLevel();
    for (int level = 1; level <= last; ++level) {
        const int gold = Main::player.coins();
        level < last ? traveller.winLevel(level) : traveller.playUntilResults(level);
        ASSERT_GE(Main::player.coins(), gold);
        if (level < last) finishOrSkipQuests(traveller);
        fmt::print("level {} is won. So far: {} levels started, {} waits for lives. Active quests:{}\n", level,
                   traveller.attemptCount, traveller.lifeWaitCount, activeQuestsText());
        std::fflush(stdout);
    }
    traveller.playUntil("EpisodeCompletedDialog");
    EXPECT_TRUE(showsText("SEE YOU SOON!")) << driver.visibleTexts();
    traveller.returnToMap();
    finishOrSkipQuests(traveller);
    EXPECT_EQ(activeQuestsText(), "") << "after the last level, all quests must be completed";
}
