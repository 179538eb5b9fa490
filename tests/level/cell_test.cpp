#include "data/BallPrimeType.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"

using namespace hollyfen;

class CellOverlays : public SteppedApp {};

TEST_F(CellOverlays, EachHitChangesOverlayToItsNextStage) {
    struct Case {
        int first;
        std::vector<int> after; // the overlay's code after each hit; 0: the overlay is gone
    };
    const Case table[] = {
        {31, {32, 33, 0, 0}}, {35, {36, 37, 38, 0}}, {51, {52, 53, 0}}, {61, {62, 63, 64, 65, 65}}, {71, {0}}, {72, {0}},
        {82, {82}},           {101, {102, 103, 0}},
    };
    TestLevel testLevel(fieldWithoutMatches);
    BubbleCell& cell = testLevel.cell(3, 3);
    for (const auto& [first, after] : table) {
        cell.changeCellType(first);
        for (const int code : after) {
            cell.upgradeCellType();
            EXPECT_EQ(cell.getCellType(), code) << "the overlay's code was " << first << " before the first hit";
        }
    }
}

TEST_F(CellOverlays, PieceInACellWithAMushroomIsNotCollected) {
    TestLevel testLevel(fieldWithoutMatches);
    testLevel.cell(3, 3).changeCellType(CellType::MUSHROOM_2);
    int reports = 0;
    rt::CallbackOwner listener;
    BubbleAnimator::dispatcher().on(BubbleEvent::BUBBLE_ACTION_COMPLETE, &listener, [&reports] { ++reports; });
    EXPECT_FALSE(testLevel.cell(3, 3).collectElement());
    EXPECT_EQ(reports, 1);
    EXPECT_NE(testLevel.pieceType(3, 3), 0);
}

TEST_F(CellOverlays, MeltingSnowIncreasesValueOfPieceUnderIt) {
    // The tomato under the snow can gain value, because the level asks for tomatoes.
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, "4"));
    BubbleCell& cell = testLevel.cell(3, 3);
    cell.ball()->setExtraValue(2);
    cell.ball()->setExtraValuePermanent(1);
    cell.applySnowball();
    EXPECT_EQ(cell.ball()->extraValue(), 0);
    EXPECT_EQ(cell.ball()->extraValuePermanent(), 3);
    int told = 0;
    cell.onMeltSnowCompleteCallback = [&told] { ++told; };
    for (int i = 0; i < 3; ++i) cell.meltSnow();
    testLevel.run(0.5);
    EXPECT_EQ(told, 1);
    EXPECT_EQ(cell.ball()->extraValuePermanent(), 6);
}

TEST(PieceCodes, ContainPieceTypeAndSubtype) {
    struct Case {
        int type, subtype, prime, subtypeBack;
    };
    const Case table[] = {{3, 0, 3, 0},     {3, 24, 23, 24}, {5, 25, 45, 25},      {2, 17, 62, 4},
                          {4, 27, 84, 27},  {6, 28, 96, 28}, {601, 601, 601, 601}, {10, 10, 603, 10},
                          {710, 0, 710, 0}, {2, 26, 2, 0},   {700, 24, 700, 0}};
    for (const auto& [type, subtype, prime, subtypeBack] : table) {
        EXPECT_EQ(BallPrimeType::fromComplex(type, subtype).pieceCode, prime);
        EXPECT_EQ(BallPrimeType::fromPrime(prime).type, type);
        EXPECT_EQ(BallPrimeType::fromPrime(prime).subtype, subtypeBack) << "piece code " << prime;
    }
}
