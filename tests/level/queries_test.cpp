#include "level/balls/BaseBall.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <algorithm>

using namespace hollyfen;

class FieldQueries : public SteppedApp {
protected:
    static std::string positionsText(const BubbleField::Cells& cells) {
        std::string text;
        for (const BubbleCell* cell : cells) text += std::to_string(cell->x) + std::to_string(cell->y) + " ";
        return text;
    }
};

TEST_F(FieldQueries, PiecesOfOneTypeAreListedByColumn) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 5, 0, "84"), 2, 6, "81"));
    EXPECT_EQ(positionsText(testLevel.field().getCellsWithBallsOfType(BubbleField::ANY, BaseBall::CHERRY_BOMB)), "26 50 ");
    EXPECT_TRUE(testLevel.field().hasCherryBomb());
}

TEST_F(FieldQueries, CellSearchStopsAtTheFieldEdge) {
    TestLevel testLevel(fieldWithoutMatches);
    EXPECT_EQ(positionsText(testLevel.field().getCellsInDirection({3, 3}, 90)), "43 53 63 73 ");
    EXPECT_EQ(positionsText(testLevel.field().getCellsInDirection({2, 1}, 315)), "10 ");
    EXPECT_EQ(positionsText(testLevel.field().getCellsInDirection({0, 0}, 315)), "");
}

TEST_F(FieldQueries, RedFlaskPrefersVegetablesNeededByLevel) {
    TestLevel testLevel(fieldWithoutMatches, rt::Value::record({{"questRequirements", rt::Value::record({{"1", 9}, {"5", 9}})}}));
    const auto wantedFirst = [](const BubbleField::Cells& cells) {
        const auto wanted = [](const BubbleCell* cell) { return cell->ball()->type == 1 || cell->ball()->type == 5; };
        return std::pair(wanted(cells.front()), std::ranges::is_partitioned(cells, wanted));
    };
    EXPECT_EQ(wantedFirst(testLevel.field().getFlaskTargetCandidates(BallType::FLASK_RED)), std::pair(true, true));
    EXPECT_EQ(wantedFirst(testLevel.field().getFlaskTargetCandidates(BallType::FLASK_GREEN)).first, false);
    EXPECT_TRUE(testLevel.field().getFlaskTargetCandidates(BallType::TOMATO).empty());
}

TEST_F(FieldQueries, PointOutsideTheFieldHasNoCell) {
    TestLevel testLevel(fieldWithoutMatches);
    rt::Point inside = testLevel.field().toGlobal({3.5 * 71, 7.9 * 71}), left = testLevel.field().toGlobal({-1, 10});
    EXPECT_EQ(testLevel.field().getCellByCoords(inside), &testLevel.cell(3, 7));
    EXPECT_EQ(testLevel.field().getCellByCoords(left), nullptr);
}
