#include "play/FieldBench.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Random.h"

using namespace hollyfen;

class Levels : public SteppedApp, public testing::WithParamInterface<int> {};

TEST_P(Levels, AreAlwaysPlayedToAnEnd) {
    for (int seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        rt::seedRandom(std::uint64_t(seed));
        FieldBench bench(levelRecord(GetParam()));
        for (int turn = 0; turn < 200 && !bench.hasEnded() && !HasFailure(); ++turn) {
            bench.settle();
            ASSERT_TRUE(bench.hasEnded() || bench.makeGoodMove()) << bench.picture();
        }
        EXPECT_TRUE(bench.hasEnded());
    }
}
INSTANTIATE_TEST_SUITE_P(Number, Levels, testing::Range(1, 16));
