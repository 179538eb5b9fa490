#include "level/balls/BaseBall.h"
#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "runtime/SteppedApp.h"

#include <algorithm>

using namespace hollyfen;

class FieldQueries : public SteppedApp {
protected:
    static std::string places(const BubbleField::Cells& cells) {
        std::string text;
        for (const BubbleCell* cell : cells) text += std::to_string(cell->x) + std::to_string(cell->y) + " ";
        return text;
    }
};

TEST_F(FieldQueries, PiecesOfOneTypeAreListedByColumn) {
    FieldBench bench(with(with(quietField, 5, 0, "84"), 2, 6, "81"));
    EXPECT_EQ(places(bench.field().getCellsWithBallsOfType(-1, BaseBall::CHERRY_BOMB)), "26 50 ");
    EXPECT_TRUE(bench.field().hasCherryBomb());
}

TEST_F(FieldQueries, CellSearchStopsAtTheFieldEdge) {
    FieldBench bench(quietField);
    EXPECT_EQ(places(bench.field().getCellsInDirection({3, 3}, 90)), "43 53 63 73 ");
    EXPECT_EQ(places(bench.field().getCellsInDirection({2, 1}, 315)), "10 ");
    EXPECT_EQ(places(bench.field().getCellsInDirection({0, 0}, 315)), "");
}

TEST_F(FieldQueries, RedFlaskTransformsRequiredVegetablesFirst) {
    FieldBench bench(quietField, rt::Value::record({{"questRequirements", rt::Value::record({{"1", 9}, {"5", 9}})}}));
    const auto wantedFirst = [](const BubbleField::Cells& cells) {
        const auto wanted = [](const BubbleCell* cell) { return cell->ball()->type == 1 || cell->ball()->type == 5; };
        return std::pair(wanted(cells.front()), std::ranges::is_partitioned(cells, wanted));
    };
    EXPECT_EQ(wantedFirst(bench.field().getFlaskTargetCandidates(BallType::FLASK_RED)), std::pair(true, true));
    EXPECT_EQ(wantedFirst(bench.field().getFlaskTargetCandidates(BallType::FLASK_GREEN)).first, false);
    EXPECT_TRUE(bench.field().getFlaskTargetCandidates(BallType::TOMATO).empty());
}

TEST_F(FieldQueries, PointOutsideTheFieldHasNoCell) {
    FieldBench bench(quietField);
    rt::Point inside = bench.field().toGlobal({3.5 * 71, 7.9 * 71}), left = bench.field().toGlobal({-1, 10});
    EXPECT_EQ(bench.field().getCellByCoords(inside), &bench.cell(3, 7));
    EXPECT_EQ(bench.field().getCellByCoords(left), nullptr);
}
