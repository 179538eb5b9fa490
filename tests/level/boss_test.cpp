#include "level/animations/GroundShake.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/hud/BossPanel.h"
#include "level/hud/CounterPanel.h"
#include "level/mechanics/BossHitManager.h"
#include "play/GameTest.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <set>

using namespace hollyfen;

namespace {

rt::Value bossLevel(int number, int health = 1000, const std::string& pieces = emptyMap) {
    return levelRecord(
        pieces, rt::Value::record({{"id", number}, {"type", "boss"}, {"questRequirements", rt::Value::record({{"4", health}})}}));
}

struct Boss : SteppedApp {
    // Runs one turn of the boss. Returns one letter for each shot: 'r' if the shot removes a piece, 'a' if it adds an obstacle.
    static std::string takeBossTurn(TestLevel& testLevel, bool hit) {
        // The boss shoots only at pieces that the level asks for. The levels in these tests ask for tomatoes, so add some.
        for (const int column : {0, 3, 6})
            if (testLevel.cell(column, 0).isBlank()) testLevel.field().addBall(column, 0, BallType::TOMATO);
        testLevel.log.clear();
        testLevel.field().lockField();
        BossHitManager::hitOnBoss(hit);
        BossHitManager::doBossActions();
        std::string shots;
        for (const std::string& line : testLevel.loggedLines("boss")) shots += line.starts_with("boss removes") ? 'r' : 'a';
        return shots;
    }
};

} // namespace

TEST_F(Boss, ShootsAfterAMoveThatDoesNotHitIt) {
    struct Case {
        int level;
        const char* turns; // h: the player hits the boss, m: the player misses
        // The boss's actions. r: the boss removes a piece, a: the boss adds an obstacle. A comma marks the end of each turn.
        const char* shots;
    };
    const Case cases[] = {
        {29, "hhhhhmmm", ",,,,,r,r,r,"},  {30, "hhhhhhhhhh", ",,,,a,,,,,a,"}, {30, "mmmhhhh", "r,r,ar,,,,a,"},
        {30, "hhhhm", ",,,,ra,"},         {30, "mmhmm", "r,r,,r,ra,"},        {30, "hhmmmh", ",,r,r,ar,,"},
        {30, "mmmmmm", "r,r,ar,r,r,ar,"},
    };
    for (const auto& [level, turns, expected] : cases) {
        TestLevel testLevel(bossLevel(level));
        std::string shots;
        for (const char turn : std::string_view(turns)) {
            shots += takeBossTurn(testLevel, turn == 'h') + ",";
            testLevel.runUntilReady();
        }
        EXPECT_EQ(shots, expected) << "level " << level << ", turns " << turns;
    }
}

TEST_F(Boss, ThrowsOnlyObstaclesAllowedInTheLevel) {
    struct Case {
        int level;
        bool glass;
        std::set<int> laid; // codes of the obstacles that the boss throws; 84 is a cherry bomb
    };
    const Case cases[] = {
        {44, false, {35, 31}},
        {60, false, {35, 31, 51, 71}},
        {195, false, {35, 31, 51, 71, 81, 84, 101}},
        {75, true, {51, 81}},
    };
    for (const auto& [level, glass, expected] : cases) {
        std::set<int> laid;
        for (int game = 0; game < 100 && (laid != expected || game < 10); ++game) {
            TestLevel testLevel(bossLevel(level));
            for (int turn = 0; turn < 4; ++turn) takeBossTurn(testLevel, true), testLevel.runUntilReady();
            for (int i = 0; glass && i < 64; ++i) testLevel.cell(i % 8, i / 8).changeGroundType(CellGroundType::GLASS_1_1);
            if (takeBossTurn(testLevel, true).empty()) continue;
            int code = 0, column = 0, row = 0;
            ASSERT_EQ(std::sscanf(testLevel.loggedLines("boss")[0].c_str(), "boss lays %d {x:%d,y:%d}", &code, &column, &row), 3);
            laid.insert(code);
            const BubbleCell& cell = testLevel.cell(column, row);
            const BallPtr aimedAt = cell.ball();
            EXPECT_EQ(aimedAt->type, BallType::TOMATO);
            while (cell.isBlank() && cell.ball() == aimedAt && testLevel.frame < 6000) testLevel.run(1 / 60.0);
            if (const auto bomb = std::dynamic_pointer_cast<CherryBombBall>(cell.ball()))
                EXPECT_EQ(bomb->countdownTime(), 10);
            else
                EXPECT_EQ(cell.getCellType(), code);
            EXPECT_EQ(int(testLevel.field().getCellsWithBallsOfType(BubbleField::ANY, BaseBall::CHERRY_BOMB).size()), code == 84);
        }
        EXPECT_EQ(laid, expected) << "level " << level;
    }
}

TEST_F(Boss, PieceRemovedByBossIsNotCountedAsCollected) {
    TestLevel hit(bossLevel(30, 1000, fieldBeforeTomatoMatch));
    hit.swipe(2, 5, 0, 1);
    hit.runUntilReady();
    EXPECT_GE(hit.collectedCount("4"), 3);
    EXPECT_TRUE(hit.loggedLines("boss").empty());

    const int before = hit.collectedCount("4");
    takeBossTurn(hit, false);
    while (hit.loggedLines("pack").empty() && hit.frame < 6000) hit.run(1 / 60.0);
    EXPECT_EQ(hit.collectedCount("4"), before);
    hit.runUntilReady();
    EXPECT_EQ(hit.pieceCodes().find('0'), std::string::npos) << "the cell that the boss has emptied must be refilled";
}

TEST_F(Boss, DoesNotShootAfterACherryBombEndsTheLevel) {
    for (const int countdown : {2, 1}) {
        rt::Value record = bossLevel(30, 1000, replaceInRow(fieldBeforeTomatoMatch, 5, 2, "84"));
        // The boss is hit only by pieces that the level asks for. This level asks only for peppers, so the player does not hit
        // the boss by matching tomatoes.
        record.set("questRequirements", rt::Value::record({{"1", 1000}}));
        record.set("cherryBombs", rt::Value::record({{"25", countdown}}));
        TestLevel testLevel(record);
        testLevel.swipe(2, 5, 0, 1);
        testLevel.runUntilReady();
        EXPECT_EQ(testLevel.loggedLines("boss").empty(), countdown == 1);
        EXPECT_EQ(testLevel.hasEnded(), countdown == 1);
    }
}

TEST_F(Boss, ShotIsCancelledWhenPlayerLeavesLevel) {
    {
        TestLevel left(bossLevel(30));
        takeBossTurn(left, false);
        left.run(1 / 60.0);
    }
    TestLevel next(fieldWithoutMatches);
    next.run(3);
    EXPECT_EQ(next.pieceCodes(), fieldWithoutMatches);
    EXPECT_TRUE(next.loggedLines("pack").empty());
}

TEST_F(GameTest, BossIsAnimatedWhenHitAndWhenShooting) {
    start();
    Display::switchScreen(Display::GAME_SCREEN, {.level = bossLevel(30, 100), .amulets = rt::Value::record()});
    driver.run(3);
    const LevelPlayer player;
    BossPanel& boss = *CounterPanel::instance->bossPanel;
    const auto watch = [&] {
        std::vector<std::string> clips;
        for (int frame = 0; frame < 100; ++frame, driver.run(1 / 60.0))
            if (clips.empty() || clips.back() != boss.shownClipName()) clips.push_back(boss.shownClipName());
        return clips;
    };
    const std::pair<int, std::vector<std::string>> hits[] = {
        {24, {"damage", "first_state"}},
        {25, {"damage", "first_to_second", "second_state"}},
        {80, {"damage", "third_to_fourth", "fourth_state__birdies"}},
        {130, {"damage", "fourth_state__birdies"}},
    };
    for (const auto& [score, clips] : hits) {
        player.level().gameState->score = score;
        boss.updateBossImage();
        EXPECT_EQ(watch(), clips) << "score " << score;
    }

    const rt::Point upright = boss.getShotStartPoint();
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_LT(boss.getShotStartPoint().x, upright.x);
    shakeGround({0, 1080}, 1.2);
    driver.run(0.1);
    const rt::Point shaken = boss.getTargetPoint();
    driver.run(0.5);
    EXPECT_GT((boss.getTargetPoint() - shaken).length(), 50) << "the boss must move with the shaking ground";
    player.field().lockField();
    BossHitManager::doBossActions();
    EXPECT_EQ(watch().front(), "shoot");
    driver.run(10);
    EXPECT_TRUE(player.isOpen());
}
