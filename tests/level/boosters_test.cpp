#include "app/Display.h"
#include "base/GuiEvent.h"
#include "data/ShopListItems.h"
#include "level/animations/PraiseWordAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/boosters/BoosterPlusOne.h"
#include "level/boosters/ManualBooster.h"
#include "level/hud/FloatingWordsLayer.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

class Boosters : public SteppedApp {
protected:
    static bool useBooster(TestLevel& testLevel, int booster, int column, int row) {
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, std::to_string(booster)); // the game sends the id as a string
        const bool used = testLevel.field().tryUseBooster(testLevel.cell(column, row));
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
        if (used) testLevel.runUntilReady();
        return used;
    }
    static rt::Value obstacleSettings(int column, int row, const std::string& codes) {
        return rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, column, row, codes))}});
    }
};

TEST_F(Boosters, MagicWandRemovesAPieceWithoutUsingAMove) {
    TestLevel testLevel(fieldWithoutMatches);
    ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_PICK, 4, 4));
    EXPECT_EQ(testLevel.loggedLines("collect").at(0), "collect {x:4,y:4}");
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 20);
    EXPECT_TRUE(testLevel.isOpen());
}

TEST_F(Boosters, MagicWandFreesPieceCoveredByLeaves) {
    TestLevel testLevel(fieldWithoutMatches, obstacleSettings(4, 4, "51"));
    const BallPtr held = testLevel.cell(4, 4).ball();
    ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_PICK, 4, 4));
    EXPECT_TRUE(testLevel.cell(4, 4).isBlank());
    EXPECT_EQ(testLevel.cell(4, 4).ball(), held);
}

TEST_F(Boosters, LocustBoosterRemovesARowExceptPiecesUnderSnow) {
    TestLevel testLevel(fieldWithoutMatches, obstacleSettings(5, 4, "81 51"));
    testLevel.cell(2, 4).setSnowDepth(3);
    const BallPtr buried = testLevel.cell(2, 4).ball(), held = testLevel.cell(6, 4).ball();
    ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_LOCUST, 0, 4));
    EXPECT_EQ(testLevel.cell(2, 4).ball(), buried);
    EXPECT_EQ(testLevel.loggedLines("collect {x:5,y:4}").size(), 1u) << "a web must not protect a piece from the locust booster";
    EXPECT_FALSE(held->isDisposed()) << "the booster must remove the leaves, but not the piece under them";
}

TEST_F(Boosters, CatBoosterRemovesAllPiecesOfOneKind) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 0, "4"), 7, 4, "84"));
    ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_CAT, 0, 0));
    const std::vector<std::string> collects = testLevel.loggedLines("collect");
    ASSERT_GE(collects.size(), 2u);
    EXPECT_EQ(collects[0], "collect {x:0,y:0}");
    EXPECT_EQ(collects[1], "collect {x:7,y:4}");
}

TEST_F(Boosters, CannotBeUsedOnInvalidTargets) {
    struct Case {
        int booster;
        const char* piece;
        const char* overlay;
        bool allowed;
    };
    const Case table[] = {
        {ShopListItems::BOOST_PICK, "8", "0", false},     {ShopListItems::BOOST_PICK, "8", "51", true},
        {ShopListItems::BOOST_LOCUST, "601", "0", false}, {ShopListItems::BOOST_LOCUST, "601", "71", true},
        {ShopListItems::BOOST_LOCUST, "1", "61", false},  {ShopListItems::BOOST_LOCUST, "1", "31", true},
        {ShopListItems::BOOST_CAT, "1", "51", false},     {ShopListItems::BOOST_CAT, "501", "0", true},
        {ShopListItems::BOOST_HAND, "1", "81", false},    {0, "1", "0", false},
    };
    for (const auto& [booster, piece, overlay, allowed] : table) {
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, piece), obstacleSettings(3, 3, overlay));
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, booster);
        EXPECT_EQ(testLevel.field().checkUseBooster(testLevel.cell(3, 3)), allowed)
            << "booster " << booster << " on piece " << piece << " under overlay " << overlay;
    }
}

// Frogs (72) create swamp (71), and spiders (82) create webs (81). The last frog or spider must stay if the target needs more
// swamp or webs.
TEST_F(Boosters, CannotRemoveLastFrogWhileMoreSwampIsNeeded) {
    for (const auto& [maker, covers, other] : {std::tuple{"72", "71", "82"}, {"82", "81", "72"}}) {
        for (const char* second : {maker, other}) {
            for (const int wanted : {0, 2, 3}) {
                SCOPED_TRACE(fmt::format("codes {} and {}, the target is {} cells of code {}", maker, second, wanted, covers));
                rt::Value record = obstacleSettings(3, 3, fmt::format("{} {} {} {}", maker, covers, covers, second));
                record.set("questRequirements", rt::Value::record({{"4", 5}}));
                if (wanted > 0) record["questRequirements"].set(std::string("c") + covers, wanted);
                TestLevel testLevel(fieldWithoutMatches, record);
                const bool enough = wanted <= 2, alone = second == other;
                EXPECT_EQ(useBooster(testLevel, ShopListItems::BOOST_PICK, 3, 3), enough || !alone);
                EXPECT_EQ(useBooster(testLevel, ShopListItems::BOOST_PICK, 6, 3), enough || alone);
            }
        }
    }
}

TEST_F(Boosters, MagicWandRemovesFrogsWebsAndSnow) {
    struct Case {
        const char *piece, *overlay;
        int snow;
        int typeAfter; // the piece's type after the booster was used; 0: the cell no longer contains this piece
    };
    const Case table[] = {
        {"1", "0", 2, 0},  {"8", "0", 2, BallType::PEPPERBOX}, {"601", "81", 0, BaseBall::WORM_TRANFORM_2}, {"602", "0", 0, 0},
        {"1", "72", 0, 0},
    };
    for (const auto& [code, overlay, snow, typeAfter] : table) {
        SCOPED_TRACE(fmt::format("piece {} under overlay {}", code, overlay));
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 0, code), obstacleSettings(3, 0, overlay));
        BubbleCell& cell = testLevel.cell(3, 0);
        if (snow > 0) cell.setSnowDepth(snow);
        const BallPtr piece = cell.ball();
        ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_PICK, 3, 0));
        EXPECT_TRUE(cell.isBlank() && !cell.isSnowCovered());
        EXPECT_EQ(piece && cell.ball() == piece ? piece->type : 0, typeAfter);
    }
}

TEST_F(Boosters, RemovePiecesWhenTheAnimationReachesThem) {
    struct Case {
        int booster, column, row;
        double seconds;
    };
    // The cat lands on the tomato after 1.5 s. The tomato's fall to the bottom takes 0.5 s, plus 0.25 s for each row.
    for (const auto& [booster, column, row, seconds] : {Case{ShopListItems::BOOST_PICK, 3, 3, 2},
                                                        {ShopListItems::BOOST_LOCUST, 3, 3, 1 / 3.0},
                                                        {ShopListItems::BOOST_CAT, 0, 7, 2},
                                                        {ShopListItems::BOOST_CAT, 0, 3, 3}}) {
        SCOPED_TRACE(booster);
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, column, row, "4"));
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, booster);
        ASSERT_TRUE(testLevel.field().tryUseBooster(testLevel.cell(column, row)));
        testLevel.run(seconds - 0.1);
        EXPECT_TRUE(ManualBooster::boosterPlay());
        EXPECT_EQ(testLevel.loggedLines("collect").size(), 0u);
        testLevel.run(0.2);
        EXPECT_FALSE(ManualBooster::boosterPlay());
        EXPECT_GT(testLevel.loggedLines("collect").size(), 0u);
    }
}

TEST_F(Boosters, UsingABoosterShowsNoPraiseWord) {
    TestLevel testLevel(fieldBeforeTomatoMatch);
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    testLevel.run(1);
    const std::size_t before = testLevel.loggedLines("collect").size();
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, ShopListItems::BOOST_PICK);
    ASSERT_TRUE(testLevel.field().tryUseBooster(testLevel.cell(4, 4)));
    while (testLevel.loggedLines("collect").size() == before) testLevel.run(1 / 60.0);
    for (const auto& word : testLevel.main->floatingWords->childList())
        EXPECT_FALSE(std::dynamic_pointer_cast<PraiseWordAnimation>(word));
}

TEST_F(Boosters, MagicWandDoesNotLowerNumbersOnPieces) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 2, 4, "4 4 4"), obstacleSettings(3, 4, "51"));
    const BallPtr piece = testLevel.cell(7, 7).ball();
    piece->setExtraValue(2);
    ASSERT_TRUE(useBooster(testLevel, ShopListItems::BOOST_PICK, 3, 4));
    EXPECT_GE(testLevel.loggedLines("match").size(), 1u);
    EXPECT_EQ(piece->extraValue(), 2);
}

TEST_F(Boosters, TambourineBoosterEndsImmediatelyIfItHitsNoPieces) {
    TestLevel testLevel(fieldWithoutMatches);
    makeLevelPart<BoosterPlusOne>()->applyBooster({});
    EXPECT_TRUE(testLevel.isOpen());
    EXPECT_FALSE(ManualBooster::boosterPlay());
}
