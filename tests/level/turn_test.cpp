#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Random.h"

#include <algorithm>

using namespace hollyfen;

namespace {

int lineCount(const std::vector<std::string>& lines) { return int(lines.size()); }

} // namespace

class Turn : public SteppedApp {};

TEST_F(Turn, ThreeMatchingPiecesAreCollectedAndReplaced) {
    TestLevel testLevel(fieldBeforeTomatoMatch);
    testLevel.swipe(2, 5, 0, 1);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 19) << "the move must be counted before the pieces move";
    EXPECT_EQ(testLevel.pieceType(2, 5), 0) << "a cell must be empty while its piece is moving";
    EXPECT_FALSE(testLevel.field().weCanMove());
    testLevel.runUntilReady();
    testLevel.run(1);
    EXPECT_EQ(testLevel.collectedCount("4"), 3);
    EXPECT_EQ(testLevel.loggedLines("collect"),
              (std::vector<std::string>{"collect {x:0,y:6}", "collect {x:1,y:6}", "collect {x:2,y:6}"}));
    EXPECT_EQ(lineCount(testLevel.loggedLines("match")), 1);
    EXPECT_EQ(testLevel.pieceCodes().find('0'), std::string::npos) << testLevel.pieceCodes();
    EXPECT_TRUE(testLevel.isOpen());
}

TEST_F(Turn, SwapWithoutAMatchIsReverted) {
    TestLevel testLevel(fieldWithoutMatches);
    testLevel.swipe(2, 2, 1, 0);
    EXPECT_EQ(testLevel.runUntilReady(), 16);
    EXPECT_EQ(testLevel.pieceCodes(), fieldWithoutMatches);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 20);
    EXPECT_TRUE(testLevel.loggedLines("event do_move").empty());
    EXPECT_EQ(testLevel.field().selectedBall, nullptr);
    EXPECT_EQ(testLevel.loggedLines("step"), std::vector<std::string>{"step resetSelect"});
}

TEST_F(Turn, SecondTapSwapsOnlyAdjacentPieces) {
    TestLevel testLevel(fieldWithoutMatches);
    const auto selected = [&] { return testLevel.field().selectedBall; };
    // Taps a piece, the same piece again, a piece two cells away, and a diagonal neighbour of that piece.
    for (const auto& [column, row] : {std::pair{3, 3}, {3, 3}, {5, 3}, {6, 4}}) {
        testLevel.press(column, row);
        EXPECT_EQ(selected(), testLevel.cell(column, row).ball());
    }
    testLevel.field().currentBoosterId = 1;
    testLevel.press(6, 3);
    EXPECT_TRUE(testLevel.isOpen()) << "a tap must not swap pieces while a booster is selected";
    testLevel.field().currentBoosterId = 0;
    testLevel.press(0, 0);
    testLevel.press(0, 0); // a second press on the selected piece changes nothing
    testLevel.press(0, 1);
    EXPECT_FALSE(testLevel.isOpen());
    testLevel.runUntilReady();
    EXPECT_EQ(selected(), nullptr);
}

TEST_F(Turn, IgnoredTapDoesNotAffectLaterTaps) {
    TestLevel testLevel(fieldBeforeTomatoMatch, rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 7, 0, "53"))}}));
    testLevel.press(2, 5);
    testLevel.press(7, 0); // ignored, because a piece under leaves cannot be moved
    testLevel.press(2, 6);
    EXPECT_FALSE(testLevel.isOpen());
    testLevel.press(6, 6); // ignored, because the field is locked
    testLevel.runUntilReady();
    testLevel.field().click(*testLevel.cell(6, 6).ball(), true, 0, 1);
    EXPECT_FALSE(testLevel.isOpen());
    testLevel.runUntilReady();
}

TEST_F(Turn, MatchIncreasesValueOfNeighbouringPieces) {
    const std::string corner =
        replaceInRow(replaceInColumn(replaceInRow(fieldWithoutMatches, 1, 4, "4 4"), 0, 5, "4 4"), 0, 3, "4");
    TestLevel testLevel(corner,
                        rt::Value::record({{"questRequirements", rt::Value::record({{"1", 9}, {"2", 9}, {"3", 9}, {"6", 9}})},
                                           {"cellMap", createGrid(replaceInRow(emptyMap, 2, 3, "51"))}}));
    testLevel.cell(1, 3).setSnowDepth(1);
    testLevel.swipe(0, 3, 0, 1);
    testLevel.run(0.2);
    const auto value = [&](int column, int row) { return testLevel.cell(column, row).ball()->extraValue(); };
    EXPECT_EQ(value(1, 5), 2) << "this piece must gain 2, because it touches two cells of the match";
    EXPECT_EQ(value(2, 5), 1);
    EXPECT_EQ(value(1, 3), 0);
    EXPECT_EQ(testLevel.cell(1, 3).ball()->extraValuePermanent(), 1)
        << "a piece under snow must not lose the gained value after the next move";
    EXPECT_EQ(value(2, 3), 0) << "a piece under leaves must not gain value";
}

TEST_F(Turn, MatchOfFourAddsTwoToNumbersOnAdjacentPieces) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 4, "6 6 6"), 3, 3, "6"),
                        rt::Value::record({{"questRequirements", rt::Value::record({{"2", 9}})}}));
    testLevel.swipe(3, 3, 0, 1);
    testLevel.run(0.2);
    EXPECT_EQ(testLevel.cell(1, 5).ball()->extraValue(), 2);
}

TEST_F(Turn, FiveMatchingPiecesCreateASuperVegetable) {
    TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 4, "6 6 6 6"), 4, 3, "6"));
    testLevel.swipe(4, 3, 0, 1);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.pieceType(4, 4), BallType::MELON) << testLevel.pieceCodes();
    EXPECT_EQ(testLevel.pieceSubtype(4, 4), BaseBall::SUPERBOMB_MELON);
    EXPECT_EQ(testLevel.loggedLines("transform"), std::vector<std::string>{"transform {x:4,y:4} to -1_4"});
    EXPECT_GE(lineCount(testLevel.loggedLines("collect")), 4);
}

// While the game is in the background, timers continue, but animations stand still.
TEST_F(Turn, TurnFinishesEvenIfGameGoesToBackground) {
    // With the first of these rows, the player's move creates a super melon. With the second row, the move lets two L bombs
    // explode.
    for (const char* row : {"6 6 6 6", "1 1 21 21"}) {
        for (double moment = 0; moment < 2; moment += 0.1) {
            SCOPED_TRACE(fmt::format("row {}, game in the background after {:.1f} s", row, moment));
            TestLevel testLevel(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 4, row), 4, 3, std::string(row, 1)));
            testLevel.swipe(4, 3, 0, 1);
            testLevel.run(moment);
            rt::app().stopEngine();
            testLevel.run(3);
            rt::app().startEngine();
            testLevel.runUntilReady();
            EXPECT_TRUE(testLevel.isOpen());
            testLevel.run(1);
        }
    }
}

TEST_F(Turn, PiecesAboveAGapFallTogetherThenBounce) {
    TestLevel testLevel(fieldWithoutMatches);
    testLevel.removePieceAndRefill(3, 7);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("pack"), (std::vector<std::string>{"pack of 8", "pack of 8"}));
    EXPECT_EQ(lineCount(testLevel.loggedLines("move")), 7);
    EXPECT_EQ(lineCount(testLevel.loggedLines("add")), 1);
    EXPECT_EQ(lineCount(testLevel.loggedLines("jump")), 8);
    const auto secondPack = std::ranges::find(testLevel.log, "jump {x:3,y:7} x1.1", &TestLevel::LogLine::text);
    ASSERT_NE(secondPack, testLevel.log.end())
        << "when all pieces have landed, they must bounce, beginning with the lowest piece";
}

TEST_F(Turn, BreakingGlassUncoversRichSoil) {
    TestLevel testLevel(fieldWithoutMatches, rt::Value::record({{"questRequirements", rt::Value::record({{"c51", 2}})}}));
    testLevel.cell(2, 2).changeGroundType(CellGroundType::GLASS_1_2);
    for (int hit = 0; hit < 3; ++hit) {
        testLevel.cell(2, 2).updateGroundType();
        testLevel.run(1);
    }
    EXPECT_EQ(testLevel.cell(2, 2).getGroundType(), CellGroundType::RICH);
    testLevel.run(2);
    EXPECT_EQ(testLevel.collectedCount("c51"), 1);
}

TEST_F(Turn, FieldWithoutPossibleMovesIsShuffled) {
    // The cherry bomb and the tomato under a web must stay in their cells.
    const std::string stuck = replaceInRow(replaceInRow(replaceInRow(fieldWithoutMatches, 2, 2, "84"), 6, 6, "4"), 5, 7, "3");
    TestLevel testLevel(stuck, rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 6, 6, "81"))}}));
    testLevel.runUntilReady();
    EXPECT_FALSE(testLevel.possibleMoves().empty());
    EXPECT_FALSE(BubbleSuggest::hasCombinations(testLevel.field().getFieldCells()));
    EXPECT_EQ(testLevel.pieceSubtype(2, 2), BaseBall::CHERRY_BOMB);
    EXPECT_EQ(testLevel.pieceType(6, 6), BallType::TOMATO);
    const auto sorted = [](std::string picture) {
        std::ranges::sort(picture);
        return picture;
    };
    EXPECT_EQ(sorted(testLevel.pieceCodes()), sorted(stuck));
    for (const auto& row : testLevel.field().getFieldCells())
        for (const BubbleCell* cell : row) EXPECT_TRUE(cell->ball()->isPositionCorrect()) << cell->toString();
    EXPECT_TRUE(testLevel.isOpen());
}

// When the player has used up all moves, the game checks whether any swap could still create a match. If not, the game chooses a
// new order of the pieces. If the player then buys extra moves, the pieces must get exactly this order.
TEST_F(Turn, FieldWithoutPossibleMatchIsShuffledAfterBuyingMoves) {
    const auto remixed = [](bool drawMeanwhile, bool snowMeanwhile) {
        TestLevel testLevel(fieldWithoutMatches);
        rt::gameplayRandom().reseed(7);
        testLevel.cell(6, 6).setSnowDepth(3); // blocks the only move
        const std::string before = testLevel.pieceCodes();
        EXPECT_TRUE(testLevel.field().checkForPossibleMoves());
        EXPECT_EQ(testLevel.pieceCodes(), before);
        if (drawMeanwhile) rt::gameplayRandom().fraction();
        const BallPtr buried = testLevel.cell(1, 1).ball();
        if (snowMeanwhile) testLevel.cell(1, 1).setSnowDepth(3);
        testLevel.field().lockField();
        testLevel.field().assurePossibleMoves();
        testLevel.runUntilReady();
        EXPECT_FALSE(testLevel.possibleMoves().empty());
        EXPECT_TRUE(!snowMeanwhile || testLevel.cell(1, 1).ball() == buried);
        return testLevel.pieceCodes();
    };
    EXPECT_EQ(remixed(false, false), remixed(true, false));
    remixed(false, true);
}

TEST_F(Turn, LevelEndsIfShufflingCannotCreateAMove) {
    std::string tomatoes;
    for (int i = 0; i < 64; ++i) tomatoes += i % 8 == 7 ? "4\n" : "4 ";
    TestLevel testLevel(tomatoes);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_NO_POSSIBLES);
}

TEST_F(Turn, PieceInACellWithAMushroomCannotBeMatched) {
    TestLevel covered(fieldBeforeTomatoMatch,
                      rt::Value::record({{"cellMap", createGrid(replaceInRow(emptyMap, 0, 6, "61 62 65"))}}));
    EXPECT_EQ(covered.pieceCodes().find("0 0 0 6 1 2 6 5"), fieldBeforeTomatoMatch.find("4 4 5 6 1 2 6 5"));
    covered.runUntilReady();

    TestLevel testLevel(fieldBeforeTomatoMatch);
    testLevel.cell(0, 6).changeCellType(CellType::MUSHROOM_2); // a mushroom appears, but the piece in this cell stays
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.loggedLines("step"), std::vector<std::string>{"step resetSelect"});
}

TEST_F(Turn, AnimationEventFromEarlierLevelIsIgnored) {
    rt::OwnerRef ended;
    {
        TestLevel first(fieldWithoutMatches);
        ended = first.field().weakRef();
    }
    TestLevel testLevel(fieldBeforeTomatoMatch);
    testLevel.swipe(2, 5, 0, 1);
    const int flying = BubbleAnimator::actionsInProcessTotal();
    BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(ended, {2, 6}, nullptr, BubbleAction::MOVE));
    EXPECT_EQ(BubbleAnimator::actionsInProcessTotal(), flying);
    testLevel.runUntilReady();
}

TEST_F(Turn, LevelWithOnlyOnePieceTypeCanStart) {
    TestLevel testLevel(". . . . . . . .\n. . . . . . . .\n. . . . . . . .\n. . . . . . . .\n"
                        ". . . . . . . .\n. . . . . . . .\n. . . . . . . .\n. . . . . . . .\n",
                        rt::Value::record({{"elementsChances", rt::Value::record({{"3", 1}})}}));
    EXPECT_EQ(testLevel.pieceType(7, 7), 3);
    EXPECT_TRUE(testLevel.cell(7, 7).ball()->isOnStage()) << "the pieces must be visible";
}

TEST_F(Turn, RecreatingTheInitialFieldLeavesNoExtraPieces) {
    // With these pieces, no move is possible. So the game rejects each field that it creates for the start of the level.
    TestLevel testLevel(replaceInRow(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 0, "700"), 6, 6, "4"), 5, 7, "3"));
    int shown = 0;
    for (const auto& child : testLevel.field().childList()) shown += dynamic_cast<BaseBall*>(child.get()) != nullptr;
    EXPECT_EQ(shown, 64);
    EXPECT_EQ(testLevel.pieceType(1, 1), BallType::STORAGE_PART);
}

// The tutorial may request a hint while moves are still blocked, because collected pieces are flying to their counters.
TEST_F(Turn, RequestedHintWaitsUntilMovesAreAllowed) {
    TestLevel testLevel(fieldBeforeTomatoMatch);
    testLevel.field().dispatcher.on(BubbleEvent::FIN_DO_STEP, &testLevel.field(), [&] {
        EXPECT_FALSE(testLevel.isOpen());
        testLevel.field().forceSuggest({{6, 6}, {7, 5}, {7, 7}});
    });
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    testLevel.run(0.1);
    for (const auto& [column, row] : {std::pair{6, 6}, {5, 7}, {7, 7}})
        EXPECT_LT(testLevel.cell(column, row).ball()->currentImage->rotation(), -0.3) << "column " << column;
}

TEST_F(Turn, HintStillAppearsAfterASwapWithoutAMatch) {
    TestLevel testLevel(fieldWithoutMatches);
    testLevel.run(BubbleSuggest::ANIMATION_TIMEOUT / 1000.0 - 0.05);
    testLevel.swipe(7, 7, -1, 0);
    testLevel.runUntilReady();
    testLevel.run(0.1);
    EXPECT_LT(testLevel.cell(7, 7).ball()->currentImage->rotation(), -0.3);
}

TEST_F(Turn, SuperWatermelonTurnsIntoVisibleBomb) {
    TestLevel testLevel(replaceInRow(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 0, "62 2 3 2"), 2, 1, "2"), 2, 2, "2"));
    const BallPtr watermelon = testLevel.cell(0, 0).ball();
    testLevel.swipe(3, 0, -1, 0);
    testLevel.run(1.5);
    ASSERT_EQ(watermelon->getSubType(), BaseBall::TIMER_BOMB_WATERMELON);
    EXPECT_TRUE(watermelon->isVisible());
    EXPECT_EQ(watermelon->parent(), &testLevel.field());
}

TEST_F(Turn, HintNeverShowsAPieceUnderSnow) {
    TestLevel testLevel(fieldWithoutMatches);
    BubbleSuggest suggest(testLevel.field());
    const BubbleSuggest::Cells line = suggest.getSuggestedComboCells();
    ASSERT_EQ(line.size(), 3u);
    line[0]->setSnowDepth(3);
    EXPECT_TRUE(suggest.getSuggestedComboCells().empty()) << "a hint must never point at a piece under snow";
}
