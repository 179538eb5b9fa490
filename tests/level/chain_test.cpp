#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleEvent.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

// Tests what happens on the field after each move of the player. For example, swamp grows and bugs climb.
class AfterEachMove : public SteppedApp {
protected:
    static void matchTomatoes(TestLevel& testLevel) {
        testLevel.swipe(2, 5, 0, 1);
        testLevel.runUntilReady();
    }
};

TEST_F(AfterEachMove, SpidersAndOtherHazardsActOnceInFixedOrder) {
    const std::vector<std::string> steps{
        "chain afterMoveStart",   "chain spidersComplete", "chain snowballComplete",    "chain swampComplete",
        "chain sandwormComplete", "chain snailsComplete",  "chain extraHerbalComplete", "chain megaHarvestComplete",
        "chain spawnBug",         "chain moveBug",         "chain pizzaRotate",         "chain cherryBombsUpdateComplete"};
    TestLevel testLevel(fieldBeforeTomatoMatch);
    matchTomatoes(testLevel);
    EXPECT_EQ(testLevel.loggedLines("chain"), steps);
    EXPECT_TRUE(testLevel.isOpen());

    // The hazards must act only once after each move. They must not act again after a repeated event SAND_WORM_COMPLETE, a swap
    // without a match, or the removal of a single piece.
    testLevel.main->dispatcher.dispatch(AfterMoveMechanicEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE));
    testLevel.swipe(4, 0, 1, 0);
    testLevel.runUntilReady();
    testLevel.removePieceAndRefill(4, 4);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("chain"), steps);
    EXPECT_TRUE(testLevel.isOpen());
}

struct Growth {
    const char* name;
    int column, row;      // the cell that gets the first overlay in `overlays`; the cells to the right get the others
    const char* overlays; // 71: swamp, 72: a frog, which creates swamp
    int snow;             // depth of the snow on the first overlay; 0: no snow
    int swamps;           // number of swamp cells after the move
};

class Swamp : public AfterEachMove, public testing::WithParamInterface<Growth> {};

TEST_P(Swamp, GrowsAfterAMove) {
    const Growth& growth = GetParam();
    TestLevel testLevel(
        replaceInRow(fieldBeforeTomatoMatch, 1, 6, "24"), // an L bomb
        rt::Value::record({{"questRequirements", rt::Value::record({{"4", 99}})},
                           {"cellMap", createGrid(replaceInRow(emptyMap, growth.column, growth.row, growth.overlays))}}));
    if (growth.snow) testLevel.cell(growth.column, growth.row).setSnowDepth(growth.snow);
    matchTomatoes(testLevel);
    EXPECT_EQ(testLevel.field().getCountByType(CellType::SWAMP), growth.swamps) << testLevel.obstacleCodes();
    EXPECT_TRUE(testLevel.isOpen());
}
INSTANTIATE_TEST_SUITE_P(Case, Swamp,
                         testing::Values(Growth{"FrogAddsOneCell", 5, 2, "72", 0, 1},
                                         Growth{"SwampAddsOneCell", 5, 2, "71", 0, 2},
                                         Growth{"FrogAndSwampAddTwoCells", 5, 2, "72 0 71", 0, 3},
                                         Growth{"SnowStopsGrowth", 5, 2, "71", 3, 1},
                                         Growth{"MatchBesideSwampStopsGrowth", 3, 6, "71 0 72", 0, 0},
                                         Growth{"BombOnSwampStopsGrowth", 1, 0, "71 0 72", 0, 0}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(AfterEachMove, CherryBombsCountDownUnlessCoveredBySnow) {
    const rt::Value more = rt::Value::record({{"cherryBombs", rt::Value::record({{"25", 1}, {"23", 1}})}});
    TestLevel testLevel(replaceInRow(fieldBeforeTomatoMatch, 3, 2, "81 82 83"), more);
    const auto timeOf = [&](int column) {
        return dynamic_cast<CherryBombBall&>(*testLevel.cell(column, 2).ball()).countdownTime();
    };
    testLevel.cell(3, 2).setSnowDepth(3); // snow stops the countdown of the cherry bomb in this cell
    matchTomatoes(testLevel);
    EXPECT_EQ(timeOf(3), 1);
    EXPECT_EQ(timeOf(4), 98);
    EXPECT_EQ(timeOf(5), 0);
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_CHERRY_BOOM);

    testLevel.main->dispatcher.dispatch(
        BubbleEvent(BubbleEvent::ADD_MOVES, rt::Value::record({{"Moves", 3}, {"CherryBombs", 5}})));
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 22);
    EXPECT_EQ(timeOf(3), 6);
    EXPECT_EQ(timeOf(4), 99);
    EXPECT_EQ(timeOf(5), 5);
    EXPECT_TRUE(testLevel.isOpen());
}
