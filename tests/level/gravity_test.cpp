#include "level/balls/BaseBall.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <algorithm>

using namespace hollyfen;

class Gravity : public SteppedApp {
protected:
    using Lines = std::vector<std::string>;
    static bool hasLineStartingWith(const Lines& lines, const std::string& start) {
        return std::ranges::any_of(lines, [&](const std::string& line) { return line.starts_with(start); });
    }
    static rt::Value levelSettings(const char* key, const std::string& map) {
        return rt::Value::record({{key, createGrid(map)}});
    }
};

TEST_F(Gravity, PieceSlidesDiagonallyBelowAnObstacle) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, "0"),
                        levelSettings("cellMap", replaceInRow(emptyMap, 3, 3, "31")));
    testLevel.removePieceAndRefill(3, 4);
    testLevel.runUntilReady();
    const Lines moves = testLevel.loggedLines("move");
    EXPECT_TRUE(hasLineStartingWith(moves, "move {x:2,y:3} > {x:3,y:4}") ||
                hasLineStartingWith(moves, "move {x:4,y:3} > {x:3,y:4}"));
    EXPECT_FALSE(hasLineStartingWith(moves, "move {x:3,y:2}")) << "pieces must not fall through the obstacle";
    EXPECT_EQ(testLevel.loggedLines("add").size(), 1u);
}

TEST_F(Gravity, PiecesFallPastMissingCellsWithoutStopping) {
    TestLevel testLevel(replaceInColumn(fieldWithoutMatches, 3, 3, "- - -"));
    testLevel.removePieceAndRefill(3, 7);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("move").at(0), "move {x:3,y:6} > {x:3,y:7}");
    EXPECT_EQ(testLevel.loggedLines("move").at(1), "move {x:3,y:2} > {x:3,y:6}");
}

TEST_F(Gravity, PiecesFallThroughCloudsWithoutStopping) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 5, "0"),
                        levelSettings("cellMap", replaceInRow(emptyMap, 3, 5, "101")));
    EXPECT_EQ(testLevel.pieceType(3, 5), 0);
    testLevel.removePieceAndRefill(3, 6);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("move").at(0), "move {x:3,y:4} > {x:3,y:6}");
    EXPECT_EQ(testLevel.pieceType(3, 5), 0);
    BubbleField& field = testLevel.field();
    EXPECT_LT(field.indexOf(*testLevel.cell(3, 0).ball()), field.indexOf(field.getForegroundCellsLayer()))
        << "new pieces must fall behind the cloud";
}

TEST_F(Gravity, PieceUnderAWebDoesNotFall) {
    TestLevel testLevel(fieldWithoutMatches, levelSettings("cellMap", replaceInRow(emptyMap, 3, 5, "81")));
    const int held = testLevel.pieceType(3, 5);
    testLevel.removePieceAndRefill(3, 7);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.pieceType(3, 5), held);
    EXPECT_TRUE(hasLineStartingWith(testLevel.loggedLines("move"), "move {x:3,y:6} > {x:3,y:7}"));
    EXPECT_FALSE(hasLineStartingWith(testLevel.loggedLines("move"), "move {x:3,y:4}"));
}

TEST_F(Gravity, NewPiecesEnterOnlyAtEntryCells) {
    for (const int column : {0, 1}) {
        TestLevel testLevel(fieldWithoutMatches, levelSettings("keyMap", replaceInRow(emptyMap, 0, 0, "2")));
        testLevel.removePieceAndRefill(column, 7);
        testLevel.runUntilReady();
        EXPECT_EQ(hasLineStartingWith(testLevel.loggedLines("add"), "add > {x:0,y:0}"), column == 0);
        EXPECT_EQ(testLevel.pieceType(column, 0) == 0, column == 1) << testLevel.pieceCodes();
    }
}

TEST_F(Gravity, IngredientsLeaveTheFieldAtTheBottomOrAtGates) {
    struct Case {
        std::string keys;
        int column;
        bool leaves;
    };
    for (const auto& [keys, column, leaves] : {Case{emptyMap, 2, true}, Case{replaceInRow(emptyMap, 5, 7, "3"), 2, false},
                                               Case{replaceInRow(emptyMap, 5, 7, "3"), 5, true}}) {
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, column, 7, "8"), levelSettings("keyMap", keys));
        testLevel.field().lockField();
        testLevel.field().fullDown();
        testLevel.runUntilReady();
        EXPECT_EQ(testLevel.pieceType(column, 7) != BallType::PEPPERBOX, leaves) << "column " << column << ", gates:\n" << keys;
    }
}

TEST_F(Gravity, FieldIsNotRefilledIfNoPieceTypesAreAllowed) {
    TestLevel testLevel(fieldBeforeTomatoMatch, rt::Value::record({{"elementsChances", rt::Value::record()}}));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    EXPECT_TRUE(testLevel.loggedLines("add").empty());
    EXPECT_EQ(testLevel.pieceCodes().find("0 0 0 5"), 0u) << testLevel.pieceCodes();
}
