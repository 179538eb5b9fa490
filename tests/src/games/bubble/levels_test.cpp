#include "Project.h"
#include "Res.h"
#include "data/Random.h"
#include "play/FieldBench.h"
#include "runtime/SteppedApp.h"

#include <fstream>
#include <sstream>

using namespace hollyfen;

class Levels : public SteppedApp, public testing::WithParamInterface<int> {
protected:
    Levels() {
        std::ifstream file(PROJECT_FOLDER + "/data/levels.json");
        std::stringstream text;
        text << file.rdbuf();
        Res::levels = text.str();
    }
    static rt::Value record(int number) {
        rt::Value level = Game::getLevelById(number).copy();
        level.set("id", number);
        return level;
    }
};

TEST_P(Levels, AreAlwaysPlayedToAnEnd) {
    for (int seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        rt::seedRandom(std::uint64_t(seed));
        FieldBench bench(record(GetParam()));
        for (int turn = 0; turn < 200 && !bench.hasEnded() && !HasFailure(); ++turn) {
            bench.settle();
            ASSERT_TRUE(bench.hasEnded() || bench.makeGoodMove()) << bench.picture();
        }
        EXPECT_TRUE(bench.hasEnded());
    }
}
INSTANTIATE_TEST_SUITE_P(Number, Levels, testing::Range(1, 16));
