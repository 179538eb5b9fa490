#include "app/Traveller.h"
#include "shop/Life.h"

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
std::string belongings() {
    std::string text =
        fmt::format("{} level {} gold {} boosters", PellSocApi::network(), Main::player.level(), Main::player.coins());
    for (int booster = 2; booster <= 5; ++booster) text += fmt::format(" {}", std::max(0, UserBoosters::getCountById(booster)));
    const rt::Value save = Connection::load();
    return text + " levels " + rt::json::write(save["levels"]) + " quests " + rt::json::write(save["questsData"]["passedQuests"]);
}

void noteBelongings(const Life& life) { std::ofstream(life.folder + "/belongings") << belongings(); }

void expectBelongings(const Life& life) {
    std::string noted;
    std::getline(std::ifstream(life.folder + "/belongings"), noted);
    EXPECT_EQ(belongings(), noted);
}

// Starts the game on a fixed day, so that the test does not depend on the current date. `hour` is the time of day.
void startAt(ShopTest& game, int hour) {
    constexpr double day = 1'800'057'600; // Unix time when the fixed day begins
    game.driver.preparations.push_back([hour] { rt::setWallClock(day + hour * 3600); });
    game.start();
}

// Starts the game offline. There is no store and no social network.
void startAsShipped(ShopTest& game, int hour) {
    drive::Driver& driver = game.driver;
    driver.preparations.clear();
    driver.devices.billing->present = driver.devices.gameServices->present = driver.devices.social->present = false;
    driver.network = rt::Network::Off;
    startAt(game, hour);
    driver.press("btnPlay");
}

struct Journey : Traveller {
    Life& life;

    Journey(Life& run, int hour) : Traveller(run.driver), life(run) {
        life.withLessons = true;
        life.setStock(R"({"settings": {"miner": 1}})");
        startAt(life, hour);
        life.driver.run(5);
        life.driver.press("btnPlay");
    }

    void loseInSpiteOfALastChance() {
        const int lives = Main::player.life, gold = Main::player.coins();
        enter(timedLevel);
        goOnUntil([] { return !HelperHF::hasInstance(); }, "complete the lesson");
        waitFor("LevelFailedLastChanceDialog");
        life.press("buy_button", 3);
        EXPECT_TRUE(LevelPlayer().isOpen());
        EXPECT_EQ(Main::player.coins(), gold - 19);
        waitFor("LevelFailedLastChanceDialog");
        life.press("close_button");
        waitFor("RetryLevelDialog");
        EXPECT_EQ(Main::player.life, lives - 1);
    }

    // Logs in to an account whose level is higher than the guest's level on this device.
    void logIn() {
        life.player = {.level = questLevel, .gold = 100};
        world::join(life.world, life.player);
        world::sendGift(life.world, "fbm", "100001", life.player.id, rt::Value::record({{"seeds", 25}}));
        life.press("main_button");
        life.press("btnLogin", 10);
        if (reaches("btnSelect")) life.press("btnSelect", 5);
        comeToRest();
        EXPECT_TRUE(PellSocApi::isFb());
        EXPECT_EQ(Main::player.level(), questLevel);
        EXPECT_TRUE(life.driver.find("friend_100001"));
    }

    void expectGold(int more, const std::function<void()>& deed) {
        const int before = Main::player.coins();
        deed();
        comeToRest();
        EXPECT_EQ(Main::player.coins(), before + more);
    }
    void takeGift() {
        life.press("btnMail");
        life.press("gift_1/btnAccept", 3);
        life.press("share_button");
    }
    // Opens a level and presses the heart beside a friend's name. This sends a life to the friend.
    void sendLife() {
        const rt::Value mail = world::account(life.world, "fbm", "100002")["mail_in"];
        const std::size_t before = mail.size();
        life.press(std::to_string(questLevel));
        life.press("top_100002/heart", 3);
        comeToRest();
        ASSERT_EQ(mail.size(), before + 1);
        EXPECT_EQ(mail[before]["user_id"].text(), life.player.id);
        EXPECT_EQ(mail[before]["request_id"].integer(), Connection::FRIEND_REQUEST_SEND_LIFE);
    }
    void buyGold() {
        life.openBank();
        life.press("coins_pack_240/btnBuy", 5);
        EXPECT_EQ(life.finishedOrders(), 1);
    }
    void spinWheel() {
        life.world.state("wheel").set("next", 4); // the wheel will stop at the prize of 50 gold
        life.press("btnWheel", 3);
        life.press("btnSpin", 9);
        life.press("btnOk");
    }

    void raiseButterflies() {
        const auto isDone = [this] { return life.textOf("quests/1/status/text") == "Done"; };
        // The quest asks for 30 butterflies. Each win collects 5.
        for (int game = 0; game < 6 && !isDone(); ++game) win(questLevel);
        ASSERT_TRUE(isDone()) << rt::json::write(Connection::load()["questsData"]);
        expectGold(5, [this] { life.press("quests/1"); });
        EXPECT_EQ(Connection::load()["questsData"]["passedQuests"].size(), 1u);
    }

    // Opens the cells of the mini-game one after the other until a mine explodes.
    void playMiniGame() {
        life.press("mines_btn");
        life.press("close_button", 3); // closes the rules
        life.press("play_btn", 6);
        ASSERT_TRUE(MinesweeperManager::activeGame());
        for (int place = 0; place < 64 && !Dialog::hasAnyDialog(); ++place)
            if (const std::string cell = fmt::format("cell{}{}", place % 8, place / 8); reaches(cell)) life.press(cell, 1);
        comeToRest();
        EXPECT_TRUE(life.world.last("end_miner_game").record.has("status"));
    }
};

// Returns the ids of the active quests with their progress.
std::string openQuests() {
    std::string text;
    for (const auto& quest : QuestManager::instance().active_quests()) {
        text += fmt::format("  {}:", quest->quest_id);
        for (const auto& task : quest->complete_conditions) text += fmt::format(" {}/{}", task->have(), task->need);
    }
    return text;
}

// Starts new quests and takes the rewards of completed quests. Pays gold to skip quests that are not completed by playing new
// levels.
void tendQuests(Traveller& traveller) {
    constexpr int questOfStars = 10, lastLevelOfStars = 45;
    traveller.tendQuests();
    for (const auto& quest : QuestManager::instance().active_quests())
        if (quest->firstKey() == QuestEvent::USE_BOOSTER ||
            (quest->quest_id == questOfStars && Main::player.level() > lastLevelOfStars))
            QuestManager::buyQuest(quest->quest_id);
    traveller.comeToRest();
    traveller.tendQuests();
}

using LongJourney = ShopTest;

} // namespace

TEST(RestartAfterKill, ProgressOfEveryFeatureIsKept) {
    const Lives device;
    device.live([](Life& life) {
        Journey journey(life, morning);
        for (int level = 1; level <= bossLevel; ++level) {
            if (level == timedLevel) journey.loseInSpiteOfALastChance();
            journey.win(level);
            ASSERT_EQ(Main::player.level(), level + 1);
        }
        EXPECT_EQ(journey.boosterLessons, 4);
        journey.logIn();
        journey.expectGold(25, [&] { journey.takeGift(); });
        journey.sendLife();
        journey.expectGold(240, [&] { journey.buyGold(); });
        journey.expectGold(50, [&] { journey.spinWheel(); });
        journey.raiseButterflies();
        journey.playMiniGame();
        noteBelongings(life);
    });
    if (HasFailure()) return;
    device.live([](Life& life) {
        Journey(life, noon).comeToRest();
        expectBelongings(life);
    });
}

TEST(RestartAfterKill, OfflinePlayerCanContinue) {
    const Lives device;
    device.live([](Life& life) {
        startAsShipped(life, morning);
        Traveller traveller(life.driver);
        for (const int level : {1, 2, 3}) traveller.win(level);
        EXPECT_EQ(traveller.boosterLessons, 1);
        noteBelongings(life);
    });
    device.live([](Life& life) {
        startAsShipped(life, noon);
        Traveller traveller(life.driver);
        traveller.comeToRest();
        expectBelongings(life);
        traveller.win(4);
        EXPECT_EQ(Main::player.level(), 5);
        EXPECT_EQ(life.world.heard(), "");
    });
}

// This test is disabled because it takes one or two minutes. To run it, use this command:
// game_tests --gtest_also_run_disabled_tests --gtest_filter='LongJourney.*'
TEST_F(LongJourney, DISABLED_OfflineGuestCompletesAllLevelsAndQuests) {
    startAsShipped(*this, morning);
    Traveller traveller(driver);
    const int last = world::lastLevel();
    for (int level = 1; level <= last; ++level) {
        const int gold = Main::player.coins();
        level < last ? traveller.win(level) : traveller.reachResults(level);
        ASSERT_GE(Main::player.coins(), gold);
        if (level < last) tendQuests(traveller);
        fmt::print("level {} is won. So far: {} levels started, {} waits for lives. Active quests:{}\n", level, traveller.tries,
                   traveller.waitsForLives, openQuests());
        std::fflush(stdout);
    }
    traveller.goOnUntil("EpisodeCompletedDialog");
    EXPECT_TRUE(shows("SEE YOU SOON!")) << driver.texts();
    traveller.comeToRest();
    tendQuests(traveller);
    EXPECT_EQ(openQuests(), "") << "after the last level, all quests must be completed";
}
