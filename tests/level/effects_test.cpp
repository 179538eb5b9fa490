#include "level/BubbleBackground.h"
#include "level/animations/BoxExplosionAnimation.h"
#include "level/animations/CollectItemAnimation.h"
#include "level/animations/RedFlaskExplosionAnimation.h"
#include "level/animations/RemixGroundAnimation.h"
#include "level/animations/powers/LBombAnimation.h"
#include "level/animations/powers/SoulAbsorbAnimation.h"
#include "level/animations/powers/SuperAubergineAnimation.h"
#include "level/animations/powers/SuperMelonAnimation.h"
#include "level/animations/powers/SuperPepperAnimation.h"
#include "level/animations/powers/SuperPumpkinAnimation.h"
#include "level/animations/powers/SuperTomatoAnimation.h"
#include "level/animations/powers/SuperWaterwelonAnimation.h"
#include "level/animations/powers/TBombAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ExtraValueCounter.h"
#include "level/field/BubbleBallSelector.h"
#include "level/field/BubbleFieldMask.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

#include <algorithm>
#include <numbers>

using namespace hollyfen;

namespace {

using Animation = std::shared_ptr<SuperPowerAnimation>;

template <class T, class... Arguments>
Animation start(BubbleCell& cell, Positions reached, Arguments... arguments) {
    const auto animation = makeAnimation<T>(cell, std::move(reached));
    animation->start(arguments...);
    return animation;
}
template <class T>
Animation play(BubbleCell& cell, Positions reached) {
    return start<T>(cell, std::move(reached));
}
Animation pull(BubbleCell& cell, Positions reached) {
    return start<SuperWaterwelonAnimation>(cell, std::move(reached), SuperWaterwelonAnimation::PULL_IN);
}
Animation throwOut(BubbleCell& cell, Positions reached) {
    return start<SuperWaterwelonAnimation>(cell, std::move(reached), SuperWaterwelonAnimation::EXPLODE);
}

// An effect, and the time after which the effect must send COMPLETE. The turn waits for this event.
struct TimedEffect {
    const char* name;
    Animation (*play)(BubbleCell& cell, Positions reached);
    double earliest, latest; // the effect must end between these two times, in seconds after its start
};
void PrintTo(const TimedEffect& effect, std::ostream* out) { *out << effect.name; }

const TimedEffect effects[] = {
    {"LBomb", play<LBombAnimation>, 0.28, 0.28},
    {"TBomb", play<TBombAnimation>, 0.5, 0.5},
    {"SuperWatermelonPullsPiecesIn", pull, 1.2, 1.2},
    {"SuperWatermelonThrowsPiecesOut", throwOut, 1, 1},
    {"SuperMelon", play<SuperMelonAnimation>, 2.2, 2.2},
    {"SuperPepper", play<SuperPepperAnimation>, 1, 1},
    {"RedFlask", play<RedFlaskExplosionAnimation>, 1.6, 1.6},
    {"Box", play<BoxExplosionAnimation>, 1, 1},
    {"SuperAubergine", play<SuperAubergineAnimation>, 0.9, 1.1},
    {"SuperPumpkin", play<SuperPumpkinAnimation>, 1.4, 1.4},
};

Positions allPositionsExcept(BubblePosition epicentre) {
    Positions all;
    for (int row = 0; row < 8; ++row)
        for (int column = 0; column < 8; ++column)
            if (BubblePosition{column, row} != epicentre) all.push_back({column, row});
    return all;
}

const ExtraValueCounter* badgeOf(const BaseBall& piece) {
    for (const rt::DisplayObjectPtr& child : piece.childList())
        if (const auto* badge = dynamic_cast<const ExtraValueCounter*>(child.get())) return badge;
    return nullptr;
}

} // namespace

class Effects : public SteppedApp {};
class EffectDurations : public SteppedApp, public testing::WithParamInterface<TimedEffect> {};

TEST_P(EffectDurations, EachEffectFinishesOnceAndOnTime) {
    const TimedEffect& effect = GetParam();
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 0, 7, "4"));
    int completions = 0, completedAt = 0;
    const Animation animation = effect.play(testLevel.cell(3, 3), allPositionsExcept({3, 3}));
    animation->on(SuperPowerAnimation::COMPLETE, &testLevel.field(), [&] {
        ++completions;
        completedAt = testLevel.frame + 1;
    });
    testLevel.run(4);
    EXPECT_EQ(completions, 1);
    EXPECT_GE(completedAt, int(effect.earliest * 60) - 1);
    EXPECT_LE(completedAt, int(effect.latest * 60) + 3);
}
INSTANTIATE_TEST_SUITE_P(Effect, EffectDurations, testing::ValuesIn(effects),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(Effects, ExplosionPushesAllPiecesEquallyFar) {
    TestLevel testLevel(fieldWithoutMatches);
    const rt::Point centre = testLevel.cell(3, 3).getCenterPoint();
    const BallPtr middle = testLevel.cell(3, 3).ball(), beside = testLevel.cell(4, 3).ball(),
                  diagonal = testLevel.cell(2, 2).ball();
    play<TBombAnimation>(testLevel.cell(3, 3), {{3, 3}, {4, 3}, {2, 2}});
    testLevel.run(0.6);
    EXPECT_EQ(middle->position(), centre);
    EXPECT_EQ(beside->position(), centre + rt::Point(142, 0));
    EXPECT_NEAR((diagonal->position() - centre).length(), 142, 0.01);
}

TEST_F(Effects, CollectedPieceFliesToTheGivenPoint) {
    TestLevel testLevel(fieldWithoutMatches);
    const rt::Point target{40, 30};
    const auto flight = makeLevelPart<CollectItemAnimation>(testLevel.cell(5, 5).ball(), target);
    std::optional<rt::Point> end;
    flight->on(CollectItemAnimation::COMPLETE, &testLevel.field(),
               [&] { end = flight->item()->parent()->toGlobal(flight->item()->position()); });
    flight->start();
    testLevel.run(2);
    ASSERT_TRUE(end);
    EXPECT_LT((*end - target).length(), 1);
}

TEST_F(Effects, SuperPumpkinMakesPiecesCountFourTimesTowardsTarget) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 0, 0, "4 24 84 4"),
                        rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 3, 0, "51"))},
                                           {"questRequirements", rt::Value::record({{"4", 50}})}}));
    play<SuperPumpkinAnimation>(testLevel.cell(7, 0), allPositionsExcept({7, 0}));
    testLevel.run(1);
    constexpr double cell = BaseBall::SIZE;
    const rt::Rect word = testLevel.field().childList().back()->bounds(),
                   room = rt::Rect{0, 0, 8 * cell, 8 * cell}.grown(cell / 2);
    EXPECT_EQ(room.united(word), room) << "the magic word of the super pumpkin must stay on the screen";
    testLevel.run(1);
    // The expected extra value of each piece. When a piece with the extra value 3 is collected, it counts as 4 pieces. The pieces
    // are a tomato, an L bomb, a cherry bomb, a tomato under leaves, and a vegetable that is no target.
    const int expected[] = {3, 3, 0, 0, 0};
    for (int column = 0; column < 5; ++column)
        EXPECT_EQ(testLevel.cell(column, 0).ball()->extraValueTotal(), expected[column]) << "column " << column;
}

TEST_F(Effects, EndImmediatelyIfThereAreNoPiecesToAnimate) {
    TestLevel testLevel(fieldWithoutMatches);
    int ended = 0;
    const auto absorb = makeAnimation<SoulAbsorbAnimation>(testLevel.cell(3, 3), std::vector<BallPtr>{nullptr});
    absorb->on(SoulAbsorbAnimation::COMPLETE, &testLevel.field(), [&] { ++ended; });
    absorb->start();
    const auto remix = makeLevelPart<RemixGroundAnimation>(std::vector<BallPtr>());
    remix->on(RemixGroundAnimation::COMPLETE, &testLevel.field(), [&] { ++ended; });
    remix->start();
    EXPECT_EQ(ended, 0);
    runSteps(2);
    EXPECT_EQ(ended, 2);
}

// While the matched pieces fly into a new special piece, the special piece is on the top layer.
TEST_F(Effects, SpecialPieceIsDrawnOnTopOnlyDuringItsCreation) {
    TestLevel testLevel(fieldWithoutMatches);
    const BallPtr stays = testLevel.cell(2, 2).ball(), leaves = testLevel.cell(5, 5).ball();
    makeAnimation<SoulAbsorbAnimation>(testLevel.cell(2, 2), std::vector{testLevel.cell(1, 2).ball()})->start();
    makeAnimation<SoulAbsorbAnimation>(testLevel.cell(5, 5), std::vector{testLevel.cell(4, 5).ball()})->start();
    EXPECT_EQ(stays->parent(), &testLevel.field().layerTop());
    testLevel.run(1.2);
    testLevel.cell(5, 5).collectElement();
    testLevel.run(0.2);
    EXPECT_EQ(stays->parent(), &testLevel.field());
    EXPECT_NE(leaves->parent(), &testLevel.field());
}

TEST_F(Effects, PlantLeavesAreRemovedWithoutAnAnimation) {
    TestLevel testLevel(fieldWithoutMatches, rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 3, 3, "53"))}}));
    const rt::Sprite& overlays = testLevel.field().getForegroundCellsLayer();
    EXPECT_EQ(overlays.childCount(), 1);
    testLevel.cell(3, 3).changeCellType(CellType::BLANK);
    runSteps(2);
    EXPECT_EQ(overlays.childCount(), 0);
}

TEST_F(Effects, NumberOnAPieceAppearsAfterADelay) {
    TestLevel testLevel(fieldWithoutMatches);
    BaseBall& piece = *testLevel.cell(3, 3).ball();
    piece.setExtraValue(1);
    piece.setExtraValuePermanent(2);
    testLevel.run(0.25);
    EXPECT_EQ(badgeOf(piece), nullptr);
    EXPECT_GT(piece.currentImage->scaleX(), 1.1);
    testLevel.run(0.1);
    ASSERT_NE(badgeOf(piece), nullptr);
    EXPECT_EQ(badgeOf(piece)->value(), 3);
    piece.setExtraValue(-5);
    EXPECT_EQ(piece.extraValue(), 0);
    EXPECT_EQ(badgeOf(piece)->value(), 2);
    piece.setExtraValuePermanent(0);
    EXPECT_EQ(badgeOf(piece), nullptr);
}

TEST_F(Effects, HintShakesAPieceEveryThreeSeconds) {
    TestLevel testLevel(fieldWithoutMatches);
    BaseBall& piece = *testLevel.cell(3, 3).ball();
    const auto turned = [&] { return std::abs(piece.currentImage->rotation()) > 0.4; };
    piece.showHint();
    testLevel.run(0.1);
    EXPECT_NEAR(piece.currentImage->rotation(), -std::numbers::pi / 6, 0.1);
    testLevel.run(1);
    EXPECT_EQ(piece.currentImage->rotation(), 0);
    EXPECT_EQ(piece.currentImage->animationType, BallImage::ANIMATION_IDLE);
    bool again = false;
    for (int frame = 0; frame < 150; ++frame, testLevel.run(1 / 60.0)) again = again || turned();
    EXPECT_TRUE(again);
    piece.hideHint();
    testLevel.run(1.5);
    for (int frame = 0; frame < 240; ++frame, testLevel.run(1 / 60.0)) ASSERT_FALSE(turned());
}

TEST_F(Effects, SelectionRingHasTheSameSizeForEveryPiece) {
    TestLevel testLevel(fieldWithoutMatches);
    for (const int column : {0, 3, 6, 1, 4}) {
        testLevel.press(column, 0);
        testLevel.run(0.9);
        EXPECT_NEAR(BubbleBallSelector::instance().childList().at(0)->scaleX(), 0.59, 0.01) << "column " << column;
    }
}

TEST_F(Effects, PieceReturnsToNormalSizeAfterAHint) {
    TestLevel testLevel(fieldWithoutMatches);
    BaseBall& piece = *testLevel.cell(3, 3).ball();
    piece.setExtraValue(1);
    testLevel.run(0.45);
    piece.showHint();
    testLevel.run(1.1);
    EXPECT_EQ(piece.currentImage->scaleX(), 1);
}

TEST_F(Effects, FieldCellsFlashInAWave) {
    TestLevel testLevel(fieldWithoutMatches);
    const auto flashing = [&] { return testLevel.main->fieldBackground->childCount(); };
    testLevel.main->fieldBackground->doLightAnim2();
    testLevel.run(0.32);
    EXPECT_EQ(flashing(), 6);
    testLevel.run(0.1);
    EXPECT_EQ(flashing(), 0);
}

TEST_F(Effects, FieldImageIncludesRowsWithoutCells) {
    std::string centre = fieldWithoutMatches;
    for (const int row : {0, 1, 6, 7}) centre = replaceInRow(centre, 0, row, "- - - - - - - -");
    TestLevel testLevel(centre);
    EXPECT_EQ(BubbleFieldMask::returnFieldImage()->width(), 608);
    EXPECT_EQ(BubbleFieldMask::returnFieldImage()->height(), 608);
}
