#include "level/field/BubbleAnimator.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Random.h"

using namespace hollyfen;

class LeavingALevel : public SteppedApp, public testing::WithParamInterface<int> {};

namespace {

// Returns a text with the field at the end of the level and the number of frames that the level took.
std::string playToTheEnd(TestLevel& testLevel) {
    for (testLevel.runUntilReady(); !testLevel.hasEnded() && !testing::Test::HasFailure(); testLevel.runUntilReady())
        EXPECT_TRUE(testLevel.makeGoodMove());
    return testLevel.pieceCodes() + std::to_string(testLevel.frame);
}

} // namespace

// Leaves a level at a random moment, for example while bombs explode. Then plays a second level, always with the same random
// numbers. The result must not depend on when the first level was left.
TEST_P(LeavingALevel, DoesNotAffectTheNextLevel) {
    const auto more = [](int moves) {
        return rt::Value::record({{"cellMap", createGrid(replaceInRow(replaceInRow(emptyMap, 2, 4, "51 31 72"), 5, 2, "101 53"))},
                                  {"moveLimit", moves},
                                  {"questRequirements", rt::Value::record({{"4", 6}})}});
    };
    const std::string lively = replaceInRow(replaceInRow(fieldWithoutMatches, 1, 1, "64 25"), 5, 5, "43 62");
    std::string expected;
    rt::Random chance(7 + GetParam());
    for (int i = GetParam(); i < GetParam() + 50 && !HasFailure(); ++i) {
        SCOPED_TRACE("run " + std::to_string(i));
        {
            rt::seedRandom(std::uint64_t(i + 1));
            TestLevel left(lively, more(6));
            for (int moment = chance.integerBelow(900); moment > 0 && !left.hasEnded(); --moment) {
                if (left.isOpen()) left.makeGoodMove();
                left.run(1 / 60.0);
            }
        }
        EXPECT_EQ(BubbleAnimator::actionsInProcessTotal(), 0);
        EXPECT_EQ(BubbleField::getInstance(), nullptr);

        rt::seedRandom(42);
        TestLevel next(fieldWithoutMatches, more(1));
        const std::string game = playToTheEnd(next);
        if (expected.empty()) expected = game;
        EXPECT_EQ(game, expected);
    }
}

INSTANTIATE_TEST_SUITE_P(Group, LeavingALevel, testing::Range(0, 500, 50));
