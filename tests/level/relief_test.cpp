#include "level/mechanics/relief/EasementData.h"
#include "level/mechanics/relief/EasementEvent.h"
#include "level/mechanics/relief/EasementManager.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"

using namespace hollyfen;

namespace {

struct DifficultyReduction : SteppedApp {
    ~DifficultyReduction() override { EasementData::clean(); }
    static void configureEasement(const char* json) { EasementData::parse(*rt::json::parse(json)); }
    static rt::Value levelSettings(const std::string& targets, const std::string& chances) {
        return *rt::json::parse(R"({"moveLimit": 11, "questRequirements": )" + targets + R"(, "elementsChances": )" + chances +
                                "}");
    }
    static std::string weightsText(TestLevel& testLevel) {
        std::string all;
        for (const LevelData::PieceChance& chance : testLevel.main->gameState->elementsChances)
            all += std::to_string(int(chance.weight));
        return all;
    }
};

constexpr const char* evenChances = R"({"1": 1, "2": 1, "3": 1, "4": 1, "5": 1, "6": 1})";

} // namespace

TEST_F(DifficultyReduction, NeededVegetablesAppearMoreOftenAsScoreGrows) {
    struct Case {
        int score;
        // `weights` contains one digit for each vegetable. Vegetables with a higher digit fall into the field more often.
        const char *targets, *chances, *weights;
    };
    // The game makes some kinds of vegetables more frequent: one kind if the score is at most 100, two kinds if the score is 101
    // to 200, and three kinds if the score is higher. The game chooses these kinds in this order: the targets of the level,
    // melon, tomato, and then random kinds.
    const Case table[] = {
        {100, R"({"1": 50, "2": 50})", evenChances, "211111"},
        {101, R"({"1": 50, "2": 50})", evenChances, "221111"},
        // Three vegetables become more frequent: pepper and watermelon, which are the targets, and melon.
        {201, R"({"1": 50, "2": 50})", evenChances, "221112"},
        // Three vegetables become more frequent: pepper and melon, which are the targets, and tomato.
        {201, R"({"1": 50, "6": 50})", evenChances, "211212"},
        {201, R"({"1": 50, "2": 50})", R"({"1": 2, "2": 3, "3": 1, "6": 1})", "2412"},
        // Two vegetables become more frequent: melon, which is the target, and a random one of the others. The others are pepper
        // and watermelon. The game never chooses the last vegetable in this list, so it always chooses pepper.
        {200, R"({"6": 50})", R"({"1": 1, "2": 1, "6": 1})", "212"},
    };
    configureEasement(R"({"is_relief": true, "borders": [100, 200]})");
    for (const auto& [score, targets, chances, expected] : table) {
        TestLevel testLevel(fieldWithoutMatches, levelSettings(targets, chances));
        EasementManager::instance().checkStartData(*testLevel.main->gameState);
        for (int twice = 0; twice < 2; ++twice) EasementManager::instance().dispatch(EasementEvent::CHANGE_GENERATION, score);
        EXPECT_EQ(weightsText(testLevel), expected) << "score " << score << ", targets " << targets << ", chances " << chances;
    }
}

TEST_F(DifficultyReduction, StartsNearLevelEndIfPlayerUsedTwoBoosters) {
    configureEasement(R"({"is_relief": false, "borders": [9000, 9999], "settings": [{"id": 6, "value": 2}]})");
    for (const int boostersUsed : {1, 2}) {
        TestLevel testLevel(fieldBeforeTomatoMatch, levelSettings(R"({"1": 50})", evenChances));
        EasementManager::instance().checkStartData(*testLevel.main->gameState);
        EasementManager::instance().dispatch(EasementEvent::USE_BOOSTER, boostersUsed);
        EXPECT_EQ(weightsText(testLevel), "111111");
        testLevel.swipe(2, 5, 0, 1);
        testLevel.runUntilReady();
        EXPECT_EQ(weightsText(testLevel), boostersUsed == 2 ? "211111" : "111111");
    }
}

TEST_F(DifficultyReduction, IsDisabledByInvalidScoreThresholds) {
    configureEasement(R"({"borders": [100, 200]})");
    EXPECT_TRUE(EasementData::isEnabled);
    configureEasement(R"({"borders": [100, "much"]})");
    EXPECT_FALSE(EasementData::isEnabled);
}
