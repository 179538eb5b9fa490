#include "play/LevelSimulation.h"
#include "play/PlayedLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

class ShippedLevels : public SteppedApp, public testing::WithParamInterface<int> {};

TEST_P(ShippedLevels, CanBePlayedToTheEnd) {
    for (const int seed : {1, 2}) EXPECT_FALSE(LevelSimulation::play(levelRecord(GetParam()), seed, {}).hangs) << "seed " << seed;
}
INSTANTIATE_TEST_SUITE_P(Number, ShippedLevels, testing::ValuesIn(levelNumbers()), testing::PrintToStringParamName());
