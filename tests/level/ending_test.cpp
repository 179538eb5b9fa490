#include "level/EndGameDialogManager.h"
#include "level/dialogs/LevelFailedLastChanceDialog.h"
#include "level/mechanics/MegaHarvest.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "server/Connection.h"

#include <algorithm>

using namespace hollyfen;

namespace {

// Describes a level in which the first move of the test collects three tomatoes.
struct Limits {
    const char* name;
    const char* type;
    int level;
    int movesOrSeconds;   // number of moves; seconds if the level is timed
    int requiredTomatoes; // how many tomatoes the player must collect
};

rt::Value levelSettings(const Limits& limits) {
    return rt::Value::record({{"id", limits.level},
                              {"type", limits.type},
                              {limits.type == Game::ON_TIME ? "timeLimit" : "moveLimit", limits.movesOrSeconds},
                              {"questRequirements", rt::Value::record({{"4", limits.requiredTomatoes}})}});
}

void playOneMove(TestLevel& testLevel) {
    testLevel.swipe(2, 5, 0, 1);
    for (int seconds = 0; !testLevel.hasEnded() && seconds < 60; ++seconds) testLevel.run(1);
}

} // namespace

struct OutcomeCase {
    Limits limits;
    int code; // how the level must end, for example END_GAME_WIN
    int left; // moves or seconds that must be left at the end
};

class LevelEnding : public SteppedApp {};
class LevelOutcome : public LevelEnding, public testing::WithParamInterface<OutcomeCase> {};

TEST_P(LevelOutcome, DependsOnTargetsAndLimits) {
    const auto& [limits, code, left] = GetParam();
    TestLevel testLevel(fieldBeforeTomatoMatch, levelSettings(limits));
    playOneMove(testLevel);
    EXPECT_EQ(testLevel.main->outcome(), code);
    EXPECT_EQ(limits.type == Game::ON_TIME ? testLevel.main->gameState->timeLeft() : testLevel.main->gameState->movesLeft(),
              left);
    EXPECT_TRUE(testLevel.loggedLines("event megaHarvest").empty());
    EXPECT_FALSE(testLevel.isOpen());
}
INSTANTIATE_TEST_SUITE_P(
    When, LevelOutcome,
    testing::Values(OutcomeCase{{"NoMovesAreLeft", "move", 5, 1, 9}, BubbleMain::END_GAME_LOSE_MOVE, 0},
                    OutcomeCase{{"IngredientsAreMissing", "ingrid", 5, 1, 9}, BubbleMain::END_GAME_INGRID, 0},
                    OutcomeCase{{"TimeHasRunOut", "time", 5, 5, 30}, BubbleMain::END_GAME_LOSE_TIME, 0},
                    OutcomeCase{{"LastMoveMeetsTheTargets", "move", 5, 1, 3}, BubbleMain::END_GAME_WIN, 0},
                    OutcomeCase{{"LevelOneEndsAsSoonAsTargetsAreMet", "move", 1, 5, 3}, BubbleMain::END_GAME_WIN, 4},
                    OutcomeCase{{"TimedLevelAfterLevelTenUsesAllTime", "time", 12, 10, 3}, BubbleMain::END_GAME_WIN, 0}),
    [](const auto& info) { return std::string(info.param.limits.name); });

// -- The bonus round, which turns the remaining moves or time into bombs when the level is won

struct BonusRoundCase {
    Limits limits;
    std::vector<int> left; // the moves or seconds that are left after the first new bomb, after the second one, and so on
};

class BonusRound : public LevelEnding, public testing::WithParamInterface<BonusRoundCase> {};

TEST_P(BonusRound, ConvertsRemainingMovesOrTimeIntoBombs) {
    const auto& [limits, expected] = GetParam();
    TestLevel testLevel(fieldBeforeTomatoMatch, levelSettings(limits));
    const Game& game = *testLevel.main->gameState;
    const bool timed = game.type == Game::ON_TIME;
    testLevel.swipe(2, 5, 0, 1);
    while (!MegaHarvest::isActive() && testLevel.frame < 1200) testLevel.run(1 / 60.0);
    if (timed) testLevel.main->gameState->setTimeLeft(limits.movesOrSeconds);

    std::vector<int> left;
    int units = timed ? game.timeLeft() : game.movesLeft(), score = testLevel.main->gameState->score;
    for (const int end = testLevel.frame + 3600; !testLevel.hasEnded() && testLevel.frame < end;
         score = testLevel.main->gameState->score) {
        testLevel.run(1 / 60.0);
        const int now = timed ? game.timeLeft() : game.movesLeft();
        if (now == units) continue;
        units = now;
        left.push_back(now);
        EXPECT_EQ(testLevel.main->gameState->score, score + 5) << now << " moves or seconds are left";
    }
    EXPECT_EQ(left, expected);
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_WIN);
    EXPECT_EQ(testLevel.loggedLines("event megaHarvest").size(), 1u);
}
INSTANTIATE_TEST_SUITE_P(Remaining, BonusRound,
                         testing::Values(BonusRoundCase{{"FourMoves", "move", 2, 5, 3}, {3, 2, 1, 0}},
                                         BonusRoundCase{{"TwelveSeconds", "time", 8, 12, 3}, {7, 2, 0}}),
                         [](const auto& info) { return std::string(info.param.limits.name); });

TEST_F(LevelEnding, BonusRoundStartsOnlyOnce) {
    TestLevel testLevel(fieldBeforeTomatoMatch, levelSettings({"", "move", 2, 31, 3}));
    testLevel.swipe(2, 5, 0, 1);
    while (testLevel.loggedLines("event megaHarvest").empty() && testLevel.frame < 1200) testLevel.run(1 / 60.0);
    MegaHarvest::getInstance().startOrContinue();
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("event megaHarvest").size(), 1u);
    EXPECT_EQ(testLevel.loggedLines("event explodeBombs").at(0), "event explodeBombs 24")
        << "with 30 moves left, the bonus round must create 24 bombs at once";
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_WIN);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 0);
}

TEST_F(LevelEnding, BonusRoundGivesPointsIfNoBombCanBeCreated) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 0, 0, "4"), levelSettings({"", "move", 2, 3, 1}));
    for (const auto& row : testLevel.field().getFieldCells())
        for (BubbleCell* cell : row) cell->changeCellType(CellType::LEAVES_1);
    levelTargets().addCollectedItem(*testLevel.cell(0, 0).ball());
    MegaHarvest::getInstance().megaHarvester = true;
    const int score = testLevel.main->gameState->score;
    MegaHarvest::getInstance().startOrContinue();
    testLevel.run(0.5);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 1);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.main->gameState->score, score + 15);
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_WIN);
}

TEST_F(LevelEnding, BonusRoundCanRaiseNumbersOnTargetPieces) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 0, 0, "4"), levelSettings({"", "move", 2, 9, 9}));
    MegaHarvest& harvest = MegaHarvest::getInstance();
    harvest.harvestMode = MegaHarvest::MODE_ADD_EXTRABONUSES;
    harvest.megaHarvester = true;
    const auto raised = [&testLevel] {
        int sum = 0;
        for (const auto& row : testLevel.field().getFieldCells())
            for (const BubbleCell* cell : row) sum += cell->ball()->extraValuePermanent();
        return sum;
    };
    harvest.startOrContinue();
    testLevel.runUntilReady();
    EXPECT_EQ(raised(), 1) << "only one piece on the field is a target of the level";
    EXPECT_TRUE(testLevel.isOpen());
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 9);
    testLevel.swipe(6, 6, 0, 1);
    testLevel.run(3);
    EXPECT_EQ(testLevel.loggedLines("chain megaHarvestComplete").size(), 1u)
        << "the turn must continue after the bonus round has raised the values of the pieces";
}

// -- The last turn of a won level

TEST_F(LevelEnding, RemainingSpecialPiecesExplodeBeforeAWin) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldBeforeTomatoMatch, 5, 1, "22 43"), 7, 5, "23"),
                        rt::Value::record({{"moveLimit", 1},
                                           {"cellMap", createGrid(replaceInRow(emptyMap, 7, 5, "51"))},
                                           {"questRequirements", rt::Value::record({{"4", 3}})}}));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("event explodeBombs").at(0), "event explodeBombs 2");
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_WIN);
}

TEST_F(LevelEnding, GlassBreakingAfterLastMoveCountsTowardsTarget) {
    std::string open = emptyMap;
    std::ranges::replace(open, '0', '1');
    // No pieces fall after this match, because new pieces can only enter in the last column. The level must still wait until the
    // glass has broken.
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 0, 0, "4 4 3 4"),
                        rt::Value::record({{"moveLimit", 1},
                                           {"groundMap", createGrid(replaceInRow(open, 1, 0, "31"))},
                                           {"keyMap", createGrid(replaceInRow(emptyMap, 7, 0, "2"))},
                                           {"questRequirements", rt::Value::record({{"c51", 1}})}}));
    testLevel.swipe(3, 0, -1, 0);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_WIN);
}

TEST_F(LevelEnding, WinIsSavedAsSoonAsTargetsAreMet) {
    TestLevel testLevel(replaceInRow(fieldBeforeTomatoMatch, 0, 0, "4"), levelSettings({"", "time", 12, 60, 3}));
    const auto kept = [] { return Connection::load()["awaited_win"]; };
    const BallPtr fourth = testLevel.cell(0, 0).ball();
    testLevel.swipe(2, 5, 0, 1);
    while (!levelTargets().checkTargets() && testLevel.frame < 600) testLevel.run(1 / 60.0);
    testLevel.run(1 / 60.0);
    EXPECT_FALSE(testLevel.isOpen()) << "the turn must still be running";
    EXPECT_EQ(kept()["level"].integer(), 12);
    EXPECT_EQ(kept()["score"].integer(), testLevel.main->gameState->score);
    testLevel.runUntilReady();
    const int score = testLevel.main->gameState->score;
    testLevel.field().lockField();
    testLevel.field().useBoosterOnBalls({fourth});
    testLevel.runUntilReady();
    EXPECT_GT(testLevel.main->gameState->score, score);
    EXPECT_EQ(kept()["score"].integer(), testLevel.main->gameState->score);
}

// -- After the level

TEST_F(LevelEnding, LossIsSentToServerOnlyAfterPlayerDeclinesExtraMoves) {
    TestLevel testLevel(fieldBeforeTomatoMatch, levelSettings({"", "move", 5, 1, 9}));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    EXPECT_TRUE(testLevel.loggedLines("report").empty());
    const auto declined = std::exchange(LevelFailedLastChanceDialog::getInstance().onHideComplete, nullptr);
    ASSERT_TRUE(declined);
    declined();
    testLevel.run(3);
    EXPECT_EQ(testLevel.loggedLines("report"),
              std::vector<std::string>{"report 5 " + std::to_string(testLevel.main->gameState->score) + " 1"});
}

// The player has overtaken several friends, but the game shows only one of them. Friends who have paid in the past but have not
// played for some days come first.
TEST_F(LevelEnding, OnlyOneOvertakenFriendIsShown) {
    const auto friendOf = [](const char* name, int days, int paying, int level = 12) {
        const auto user = std::make_shared<SocApiUser>();
        user->first_name = name;
        user->level = level;
        user->last_days_visit = days;
        user->paying = paying;
        return user;
    };
    const SocApiUserPtr a = friendOf("A", 3, 0), b = friendOf("B", 5, 1), c = friendOf("C", 40, 1), d = friendOf("D", 1, 0),
                        e = friendOf("E", 2, 0), elsewhere = friendOf("F", 5, 1, 13);
    const auto named = [](const SocApiUsers& friends) {
        const SocApiUserPtr behind = EndGameDialogManager::findFriendBehindYou(friends, 12);
        return behind ? behind->first_name : "";
    };
    EXPECT_EQ(named({a, b, c}), "B");
    EXPECT_EQ(named({a, c}), "C");
    EXPECT_EQ(named({d, a}), "A");
    EXPECT_EQ(named({d, e, elsewhere}), "D");
    EXPECT_EQ(named({elsewhere}), "");
}
