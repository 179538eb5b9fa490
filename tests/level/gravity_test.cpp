#include "level/balls/BaseBall.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <algorithm>

using namespace hollyfen;

class Gravity : public SteppedApp {
protected:
    using Lines = std::vector<std::string>;
    static bool has(const Lines& lines, const std::string& start) {
        return std::ranges::any_of(lines, [&](const std::string& line) { return line.starts_with(start); });
    }
    static rt::Value more(const char* key, const std::string& map) { return rt::Value::record({{key, mapOf(map)}}); }
};

TEST_F(Gravity, PieceSlidesDiagonallyBelowAnObstacle) {
    TestLevel testLevel(with(quietField, 3, 3, "0"), more("cellMap", with(emptyMap, 3, 3, "31")));
    testLevel.removeAndFall(3, 4);
    testLevel.settle();
    const Lines moves = testLevel.logged("move");
    EXPECT_TRUE(has(moves, "move {x:2,y:3} > {x:3,y:4}") || has(moves, "move {x:4,y:3} > {x:3,y:4}"));
    EXPECT_FALSE(has(moves, "move {x:3,y:2}")) << "pieces must not fall through the obstacle";
    EXPECT_EQ(testLevel.logged("add").size(), 1u);
}

TEST_F(Gravity, PiecesFallPastMissingCellsWithoutStopping) {
    TestLevel testLevel(withColumn(quietField, 3, 3, "- - -"));
    testLevel.removeAndFall(3, 7);
    testLevel.settle();
    EXPECT_EQ(testLevel.logged("move").at(0), "move {x:3,y:6} > {x:3,y:7}");
    EXPECT_EQ(testLevel.logged("move").at(1), "move {x:3,y:2} > {x:3,y:6}");
}

TEST_F(Gravity, PiecesFallThroughCloudsWithoutStopping) {
    TestLevel testLevel(with(quietField, 3, 5, "0"), more("cellMap", with(emptyMap, 3, 5, "101")));
    EXPECT_EQ(testLevel.type(3, 5), 0);
    testLevel.removeAndFall(3, 6);
    testLevel.settle();
    EXPECT_EQ(testLevel.logged("move").at(0), "move {x:3,y:4} > {x:3,y:6}");
    EXPECT_EQ(testLevel.type(3, 5), 0);
    BubbleField& field = testLevel.field();
    EXPECT_LT(field.indexOf(*testLevel.cell(3, 0).ball()), field.indexOf(field.getForegroundCellsLayer()))
        << "new pieces must fall behind the cloud";
}

TEST_F(Gravity, PieceUnderAWebDoesNotFall) {
    TestLevel testLevel(quietField, more("cellMap", with(emptyMap, 3, 5, "81")));
    const int held = testLevel.type(3, 5);
    testLevel.removeAndFall(3, 7);
    testLevel.settle();
    EXPECT_EQ(testLevel.type(3, 5), held);
    EXPECT_TRUE(has(testLevel.logged("move"), "move {x:3,y:6} > {x:3,y:7}"));
    EXPECT_FALSE(has(testLevel.logged("move"), "move {x:3,y:4}"));
}

TEST_F(Gravity, NewPiecesEnterOnlyAtEntryCells) {
    for (const int column : {0, 1}) {
        TestLevel testLevel(quietField, more("keyMap", with(emptyMap, 0, 0, "2")));
        testLevel.removeAndFall(column, 7);
        testLevel.settle();
        EXPECT_EQ(has(testLevel.logged("add"), "add > {x:0,y:0}"), column == 0);
        EXPECT_EQ(testLevel.type(column, 0) == 0, column == 1) << testLevel.picture();
    }
}

TEST_F(Gravity, IngredientsLeaveTheFieldAtTheBottomOrAtGates) {
    struct Case {
        std::string keys;
        int column;
        bool leaves;
    };
    for (const auto& [keys, column, leaves] :
         {Case{emptyMap, 2, true}, Case{with(emptyMap, 5, 7, "3"), 2, false}, Case{with(emptyMap, 5, 7, "3"), 5, true}}) {
        TestLevel testLevel(with(quietField, column, 7, "8"), more("keyMap", keys));
        testLevel.field().lockField();
        testLevel.field().fullDown();
        testLevel.settle();
        EXPECT_EQ(testLevel.type(column, 7) != BallType::PEPPERBOX, leaves) << "column " << column << ", gates:\n" << keys;
    }
}

TEST_F(Gravity, FieldIsNotRefilledIfNoPieceTypesAreAllowed) {
    TestLevel testLevel(threeTomatoes, rt::Value::record({{"elementsChances", rt::Value::record()}}));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.settle();
    EXPECT_TRUE(testLevel.logged("add").empty());
    EXPECT_EQ(testLevel.picture().find("0 0 0 5"), 0u) << testLevel.picture();
}
