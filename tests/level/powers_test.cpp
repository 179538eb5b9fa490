#include "level/balls/BaseBall.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <algorithm>
#include <set>

using namespace hollyfen;

namespace {

// Describes a special piece that explodes because it is part of a line of three tomatoes.
struct Power {
    const char* name;
    const char* piece; // code of the special piece
    int column, row;
    int collected; // number of pieces that the match and the explosion must collect in total
};
void PrintTo(const Power& power, std::ostream* out) { *out << power.name; }

const Power powers[] = {
    {"LBombClearsItsRowAndColumn", "24", 3, 3, 15},           {"LBombInACornerClearsItsRowAndColumn", "24", 0, 0, 15},
    {"TBombClearsASquareOfNineCells", "44", 3, 3, 9},         {"TBombAtTheEdgeClearsSevenCells", "44", 3, 0, 7},
    {"SuperTomatoClearsThreeRowsAndColumns", "64", 3, 3, 39},
};

// Returns a field in which the special piece and two tomatoes form a vertical line.
std::string fieldWithLineAround(const Power& power) {
    const int top = std::clamp(power.row - 1, 0, 5);
    std::string codes;
    for (int row = top; row < top + 3; ++row) codes += row == power.row ? std::string(power.piece) + " " : "4 ";
    return replaceInColumn(fieldWithoutMatches, power.column, top, codes);
}

} // namespace

class SpecialPieceExplosion : public SteppedApp, public testing::WithParamInterface<Power> {};

TEST_P(SpecialPieceExplosion, ClearsEachCellInRangeOnce) {
    const Power& power = GetParam();
    TestLevel testLevel(fieldWithLineAround(power));
    testLevel.field().lockField();
    testLevel.field().searchForMatches();
    testLevel.run(1.1); // the pieces are collected when the animation of the explosion has ended, after less than 1.1 s
    std::vector<std::string> collects = testLevel.loggedLines("collect");
    collects.resize(std::min(collects.size(), std::size_t(power.collected)));
    EXPECT_EQ(std::set<std::string>(collects.begin(), collects.end()).size(), std::size_t(power.collected));
    const auto firstPack = std::ranges::find_if(testLevel.log, [](const auto& line) { return line.text.starts_with("pack"); });
    ASSERT_NE(firstPack, testLevel.log.end());
    EXPECT_EQ(firstPack->text, "pack of " + std::to_string(power.collected));
    EXPECT_GT(firstPack->frame, 10);
    testLevel.runUntilReady();
}
INSTANTIATE_TEST_SUITE_P(Match, SpecialPieceExplosion, testing::ValuesIn(powers),
                         [](const auto& info) { return std::string(info.param.name); });

class BombsAndMatches : public SteppedApp {};

TEST_F(BombsAndMatches, BombTriggersOtherBombsInRange) {
    // There is a T bomb at the end of the L bomb's row.
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 2, 3, "4 24 4"), 7, 3, "41"));
    testLevel.field().lockField();
    testLevel.field().searchForMatches();
    testLevel.runUntilReady();
    std::string order; // column, row and delay (in milliseconds) of each collected piece, for example "33:10"
    for (const std::string& line : testLevel.loggedLines("collect")) {
        int column = 0, row = 0, delay = 0;
        std::sscanf(line.c_str(), "collect {x:%d,y:%d} after %d", &column, &row, &delay);
        order += fmt::format("{}{}:{} ", column, row, delay);
    }
    EXPECT_TRUE(order.starts_with("33:10 "                    // the L bomb itself
                                  "13:1 03:1 53:1 63:1 "      // the row of the L bomb
                                  "73:2 62:2 72:2 64:2 74:2 " // the T bomb and the cells around it
                                  "32:1 31:1 30:1 34:1 35:1 36:1 37:1 "
                                  "23:0 43:0 ")) // the two tomatoes that were matched with the L bomb
        << order;
}

TEST_F(BombsAndMatches, SuperWatermelonExplodesTwice) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 2, 3, "2 62 2"));
    testLevel.field().lockField();
    testLevel.field().searchForMatches();
    testLevel.runUntilReady();
    const std::vector<std::string> fires = testLevel.loggedLines("fire");
    ASSERT_GE(fires.size(), 2u);
    EXPECT_TRUE(fires[0].find("2_17") != std::string::npos) << fires[0];
    EXPECT_TRUE(fires[1].find("2_26") != std::string::npos)
        << "the second explosion must come from the timer bomb that replaces the watermelon: " << fires[1];
    for (int row = 0; row < 8; ++row)
        for (int column = 0; column < 8; ++column)
            EXPECT_NE(testLevel.pieceSubtype(column, row), BaseBall::TIMER_BOMB_WATERMELON);
}

TEST_F(BombsAndMatches, BombDamagesLeavesButNotPieceUnderThem) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 2, 3, "4 24 4"),
                        rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 6, 3, "51 31"))}}));
    testLevel.field().lockField();
    testLevel.field().searchForMatches();
    testLevel.run(0.5);
    EXPECT_EQ(testLevel.cell(6, 3).getCellType(), CellType::LEAVES_2);
    EXPECT_EQ(testLevel.cell(7, 3).getCellType(), CellType::FLOWER_2);
    EXPECT_NE(testLevel.pieceType(6, 3), 0);
    testLevel.runUntilReady();
}

TEST_F(BombsAndMatches, SandWormsAndTheirHolesCannotBeMatched) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 2, 3, "33 33 33"), 2, 5, "31 31 31"));
    EXPECT_FALSE(BubbleSuggest::hasCombinations(testLevel.field().getFieldCells()));
}

TEST_F(BombsAndMatches, MatchRaisesValueOfNeighbouringPiecesForOneMove) {
    TestLevel testLevel(fieldBeforeTomatoMatch, rt::Value::record({{"questRequirements", rt::Value::record({{"6", 50}})}}));
    const BallPtr melon = testLevel.cell(3, 6).ball();
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    EXPECT_GE(melon->extraValue(), 1);
    testLevel.swipe(6, 6, 0, 1); // the next move, which matches three other melons
    testLevel.run(0.3);
    EXPECT_EQ(melon->extraValue(), 0);
    testLevel.runUntilReady();
}
