#include "src/FieldBench.h"

using namespace hollyfen;

class Turn : public SteppedApp {};

TEST_F(Turn, ThreeTomatoesBySwap) {
    FieldBench bench("1 2 3 5 6 1 2 3\n"
                     "2 3 5 6 1 2 3 5\n"
                     "3 5 6 1 2 3 5 6\n"
                     "5 6 1 2 3 5 6 1\n"
                     "6 1 2 3 5 6 1 2\n"
                     "1 2 4 5 6 1 2 3\n"
                     "4 4 1 6 1 2 3 5\n"
                     "3 5 6 1 2 3 5 6\n");
    bench.swipe(2, 5, 0, 1);
    EXPECT_EQ(bench.level->gdata->movesLeft(), 19);
    bench.settle();
    EXPECT_EQ(bench.logged("collect").size(), 3u);
    EXPECT_EQ(bench.logged("match").size(), 1u);
}
