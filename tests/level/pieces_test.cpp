#include "level/balls/BaseBall.h"
#include "level/balls/storages/StorageBallPart.h"
#include "level/field/BubbleAnimator.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

class Pieces : public SteppedApp {};

TEST_F(Pieces, VegetableKeepsItsTypeWhenItBecomesASpecialPiece) {
    struct Case {
        const char* piece;
        int asked;         // the subtype that is passed to doTransform()
        int type, subtype; // type and subtype of the piece after the transformation
    };
    const Case table[] = {
        {"1", 4, 1, 19},   {"2", 4, 2, 17},  {"3", 4, 3, 15},        {"4", 4, 4, 18},     {"5", 4, 5, 20},
        {"6", 4, 6, 16},   {"8", 4, 8, 4},   {"2", 24, 2, 24},       {"62", 26, 2, 26},   {"84", 4, 4, 18},
        {"63", -1, 3, 15}, {"23", 4, 3, 15}, {"601", 602, 602, 602}, {"602", 10, 10, 10},
    };
    for (const auto& [piece, asked, type, subtype] : table) {
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, piece));
        int reports = 0;
        rt::CallbackOwner listener;
        BubbleAnimator::dispatcher().on(BubbleEvent::BUBBLE_ACTION_COMPLETE, &listener, [&reports] { ++reports; });
        testLevel.cell(3, 3).ball()->doTransform(asked);
        EXPECT_EQ(testLevel.pieceType(3, 3), type) << "piece code " << piece;
        EXPECT_EQ(testLevel.pieceSubtype(3, 3), subtype) << "piece code " << piece;
        EXPECT_EQ(reports, 0);
        testLevel.run(0.5);
        EXPECT_EQ(reports, 1) << "piece code " << piece;
    }
}

TEST_F(Pieces, DisposingAMovingPieceStillReportsEndOfMovement) {
    TestLevel testLevel(fieldWithoutMatches);
    std::vector<BubblePosition> reports;
    rt::CallbackOwner listener;
    BubbleAnimator::dispatcher().on(BubbleEvent::BUBBLE_ACTION_COMPLETE, &listener, [&reports](rt::Event& report) {
        reports.push_back(static_cast<BubbleActionCompleteEvent&>(report).pos);
    });
    const BallPtr piece = testLevel.cell(3, 3).ball();
    piece->moveTo(3, 4);
    testLevel.run(0.05);
    piece->dispose();
    testLevel.run(0.3);
    EXPECT_EQ(reports, std::vector<BubblePosition>({{3, 4}}));
}

TEST_F(Pieces, InsectChangedByAPotionIsNotCountedAsCollected) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, "94 96"),
                        rt::Value::record({{"questRequirements", rt::Value::record({{"91", 5}})}}));
    testLevel.cell(4, 3).ball()->transformedByCauldron = true;
    testLevel.cell(4, 3).ball()->doTransform(BaseBall::L_BOMB);
    EXPECT_EQ(testLevel.collectedCount("91"), 0);
    testLevel.cell(3, 3).ball()->doTransform(BaseBall::L_BOMB);
    EXPECT_EQ(testLevel.collectedCount("91"), 1);
}

TEST_F(Pieces, ShortSwipeIsIgnored) {
    struct Case {
        rt::Point way;        // how far the finger moves, in pixels of the field
        const char* onTheWay; // swipe direction that the piece has reported before the finger is lifted; empty: no swipe
        const char* atTheEnd; // swipe direction that the piece has reported after the finger was lifted; empty: no swipe
    };
    const Case table[] = {
        {{24, 10}, "1,0", "1,0"}, {{20, 0}, "", "1,0"}, {{15, 0}, "", ""}, {{30, -30}, "0,-1", "0,-1"}, {{-3, 18}, "", "0,1"},
    };
    TestLevel testLevel(fieldWithoutMatches);
    BaseBall& piece = *testLevel.cell(3, 3).ball();
    std::string heard;
    piece.setMouseDownCallback([&heard](BaseBall&, bool swiped, int dirX, int dirY) {
        if (swiped) heard += fmt::format("{},{}", dirX, dirY);
    });
    const auto touch = [&](rt::TouchPhase phase, rt::Point from, rt::Point to) {
        rt::TouchEvent event({.id = 1,
                              .phase = phase,
                              .globalPosition = testLevel.field().toGlobal(to),
                              .previousGlobalPosition = testLevel.field().toGlobal(from)});
        piece.dispatch(event);
    };
    for (const auto& [way, onTheWay, atTheEnd] : table) {
        heard.clear();
        touch(rt::TouchPhase::Began, {}, {});
        touch(rt::TouchPhase::Moved, {}, way);
        EXPECT_EQ(heard, onTheWay);
        touch(rt::TouchPhase::Ended, way, way);
        EXPECT_EQ(heard, atTheEnd);
    }
    heard.clear();
    touch(rt::TouchPhase::Began, {}, {});
    piece.setY(piece.y() + BaseBall::SIZE);
    touch(rt::TouchPhase::Moved, {}, {30, 0});
    EXPECT_EQ(heard, "") << "a piece that has fallen since it was touched must not report a swipe";
}

// A cauldron consists of a main piece and three parts. A part may still exist after the main piece was removed.
TEST_F(Pieces, PartsOfRemovedCauldronDoNotCountAsCauldron) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 3, 3, "710 0"), 3, 4, "0 0"));
    const BallPtr part = testLevel.cell(4, 4).ball();
    EXPECT_TRUE(part->isCauldron());
    testLevel.cell(3, 3).ball()->dispose();
    EXPECT_FALSE(part->isCauldron());
}
