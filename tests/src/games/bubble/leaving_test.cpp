#include "data/Random.h"
#include "games/bubble/BubbleAnimator.h"
#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

class Leaving : public SteppedApp {};

// Every mechanism that a level of plain vegetables can have in the air: bombs, glass, leaves, flights, hints.
TEST_F(Leaving, AtAnyMomentTheNextLevelStartsCleanAndEnds) {
    const rt::Value more =
        rt::Value::record({{"cellMap", mapOf(with(with(emptyMap, 2, 4, "51 31"), 5, 2, "101 53"))}, {"moveLimit", 4}});
    rt::Random chance(7);
    for (int i = 0; i < 500 && !HasFailure(); ++i) {
        SCOPED_TRACE("run " + std::to_string(i));
        rt::seedRandom(std::uint64_t(i + 1));
        {
            FieldBench left(with(with(quietField, 1, 1, "64 25"), 5, 5, "43 62"), more);
            for (int moment = chance.below(400); moment > 0 && !left.hasEnded(); --moment) {
                if (left.isOpen()) left.makeGoodMove();
                left.run(1 / 60.0);
            }
        }
        EXPECT_EQ(BubbleAnimator::actionsInProcessTotal(), 0);
        EXPECT_EQ(BubbleField::getInstance(), nullptr);
        if (i % 10) continue;
        FieldBench next(quietField, more);
        EXPECT_EQ(CounterPanel::countFlyElementsNow, 0);
        for (next.settle(); !next.hasEnded() && !HasFailure(); next.settle()) ASSERT_TRUE(next.makeGoodMove());
    }
}

TEST_F(Leaving, TheSameSeedGivesTheSameGame) {
    std::string first;
    for (int run = 0; run < 2; ++run) {
        rt::seedRandom(42);
        FieldBench bench(quietField);
        for (bench.settle(); !bench.hasEnded(); bench.settle()) bench.makeGoodMove();
        const std::string end = bench.picture() + std::to_string(bench.frame);
        if (run == 0)
            first = end;
        else
            EXPECT_EQ(end, first);
    }
}
