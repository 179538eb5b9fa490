#include "level/animations/PraiseWordAnimation.h"
#include "level/animations/SnowAnimation.h"
#include "level/animations/powers/Vine.h"
#include "level/mechanics/PraiseManager.h"
#include "play/GameTest.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"

using namespace hollyfen;

namespace {

struct LevelDecorations : GameTest {
    void SetUp() override {
        GameTest::SetUp();
        if (IsSkipped()) return;
        start();
        openLevel();
    }
    void openLevel() { openLevelOnScreen(driver, levelRecord(fieldWithoutMatches)); }
    std::string visiblePraiseWord() const {
        std::string words;
        for (const char* word : {"fabulous", "fantastic", "brilliant", "marvelous", "excellent", "perfect"})
            if (dynamic_cast<PraiseWordAnimation*>(driver.find(word))) words += word;
        return words;
    }
};

} // namespace

TEST_F(LevelDecorations, OnlyOnePraiseWordIsShownAtATime) {
    for (const auto& [step, word] :
         {std::pair{3, "marvelous"}, {4, ""}, {5, "excellent"}, {7, "perfect"}, {20, "marvelous"}, {30, "perfect"}, {33, ""}}) {
        PraiseManager::getInstance().praiseUpline(step);
        EXPECT_EQ(visiblePraiseWord(), word) << "match " << step << " of the move";
        driver.run(2);
    }
    PraiseManager::getInstance().praiseSuperElement(BallSubtype::SUPERBOMB_TOMATO);
    driver.run(0.5);
    PraiseManager::getInstance().praiseUpline(3);
    EXPECT_EQ(visiblePraiseWord(), "fantastic");
    openLevel();
    PraiseManager::getInstance().praiseSuperElement(BallSubtype::SUPERBOMB_MELON);
    EXPECT_EQ(visiblePraiseWord(), "fabulous");
}

TEST_F(LevelDecorations, SnowAnimationReusesSnowflakes) {
    const auto snow = makeLevelPart<SnowAnimation>();
    EXPECT_EQ(snow->layer().childCount(), 50);
    driver.run(10.5);
    EXPECT_EQ(snow->layer().childCount(), 100);
    driver.run(50);
    EXPECT_LE(snow->layer().childCount(), 200) << "snowflakes that have reached the ground must be reused";
    openLevel();
    EXPECT_TRUE(snow->layer().isDisposed());
}

TEST_F(LevelDecorations, VineAnimationRemovesItselfWhenComplete) {
    const auto vine = BubbleField::getInstance()->layerTop().add(rt::make<Vine>(5));
    int grown = 0;
    vine->on(Vine::COMPLETE, vine.get(), [&] { ++grown; });
    vine->spread();
    EXPECT_EQ(grown, 0);
    driver.run(3);
    EXPECT_EQ(grown, 1);
    EXPECT_TRUE(vine->isDisposed());
}

TEST_F(LevelDecorations, PieceInCellAboveSandWormHoleCanBeSelected) {
    openLevelOnScreen(driver, levelRecord(replaceInRow(fieldWithoutMatches, 2, 3, "33")));
    driver.run(1);
    const BubbleField& field = *BubbleField::getInstance();
    const BubbleCell& above = field.cellAt(2, 2);
    driver.tap(field.toGlobal(above.getCenterPoint()));
    EXPECT_EQ(field.selectedBall, above.ball());
}
