#include "level/balls/BaseBall.h"
#include "level/field/BubbleMatch.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

namespace {

// Returns a field with a tomato at each '#' of the drawing. The other pieces do not match each other.
std::string fieldWithTomatoesAt(const std::string& drawing) {
    std::string picture;
    const int others[] = {1, 2, 3, 5, 6};
    for (int row = 0, i = 0; row < 8; ++row, ++i) // this ++i skips the line break in `drawing`
        for (int column = 0; column < 8; ++column, ++i)
            picture +=
                (drawing[std::size_t(i)] == '#' ? "4" : std::to_string(others[(row + column) % 5])) + (column == 7 ? "\n" : " ");
    return picture;
}

const std::string rowWithoutTomatoes = "........\n";

struct Shape {
    const char* name;
    std::string drawing;
    std::vector<std::string> matches; // expected log lines about the matches, in the order in which the game finds them
    std::string transform;            // expected log line about the special piece that the match creates; empty: none
};

void PrintTo(const Shape& shape, std::ostream* out) { *out << shape.name; }

const Shape shapes[] = {
    {"PlusShapeMatchesOnlyItsColumn",
     "..#.....\n.###....\n..#.....\n" + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes,
     {"priority=1, generate=-1, id: 4, cells: {x:2,y:0},{x:2,y:1},{x:2,y:2}"},
     ""},
    {"LShapeIsPreferredToTShape",
     "###.....\n.##.....\n.##.....\n" + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes,
     {"priority=9, generate=24, id: 4, cells: {x:0,y:0},{x:1,y:0},{x:2,y:0},{x:2,y:1},{x:2,y:2}"},
     "transform {x:2,y:0} to -1_24"},
    {"TShapeCreatesABombAtItsJunction",
     rowWithoutTomatoes + "..#.....\n..#.....\n.###....\n" + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes,
     {"priority=6, generate=25, id: 4, cells: {x:1,y:3},{x:2,y:3},{x:3,y:3},{x:2,y:1},{x:2,y:2}"},
     "transform {x:2,y:3} to -1_25"},
    {"EightInARowMatchAsFiveAndThree",
     rowWithoutTomatoes + rowWithoutTomatoes + "########\n" + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes + rowWithoutTomatoes,
     {"priority=12, generate=4, id: 4, cells: {x:0,y:2},{x:1,y:2},{x:2,y:2},{x:3,y:2},{x:4,y:2}",
      "priority=0, generate=-1, id: 4, cells: {x:5,y:2},{x:6,y:2},{x:7,y:2}"},
     "transform {x:2,y:2} to -1_4"},
    {"FourInARowCreateNoSpecialPiece",
     rowWithoutTomatoes + "..####..\n" + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes + rowWithoutTomatoes,
     {"priority=2, generate=-1, id: 4, cells: {x:2,y:1},{x:3,y:1},{x:4,y:1},{x:5,y:1}"},
     ""},
    {"UpperOfTwoLinesIsFoundFirst",
     "###.....\n" + rowWithoutTomatoes + rowWithoutTomatoes + "....###.\n" + rowWithoutTomatoes + rowWithoutTomatoes +
         rowWithoutTomatoes + rowWithoutTomatoes,
     {"priority=0, generate=-1, id: 4, cells: {x:0,y:0},{x:1,y:0},{x:2,y:0}",
      "priority=0, generate=-1, id: 4, cells: {x:4,y:3},{x:5,y:3},{x:6,y:3}"},
     ""},
};

} // namespace

class MatchSearch : public SteppedApp, public testing::WithParamInterface<Shape> {};

TEST_P(MatchSearch, FindsShapesInOrderOfPriority) {
    TestLevel testLevel(fieldWithTomatoesAt(GetParam().drawing));
    testLevel.log.clear();
    BubbleMatch::search(testLevel.field().getFieldCells());
    std::vector<std::string> expected;
    for (const std::string& match : GetParam().matches) expected.push_back("match " + match);
    EXPECT_EQ(testLevel.loggedLines("match"), expected);
    EXPECT_EQ(testLevel.loggedLines("transform"),
              GetParam().transform.empty() ? std::vector<std::string>{} : std::vector{GetParam().transform});
}
INSTANTIATE_TEST_SUITE_P(Match, MatchSearch, testing::ValuesIn(shapes),
                         [](const auto& info) { return std::string(info.param.name); });
