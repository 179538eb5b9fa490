#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Random.h"

#include <algorithm>

using namespace hollyfen;

namespace {

int countOf(const std::vector<std::string>& lines) { return int(lines.size()); }

} // namespace

class Turn : public SteppedApp {};

TEST_F(Turn, ThreeMatchingPiecesAreCollectedAndReplaced) {
    FieldBench bench(threeTomatoes);
    bench.swipe(2, 5, 0, 1);
    EXPECT_EQ(bench.main->gdata->movesLeft(), 19) << "the move must be counted before the pieces move";
    EXPECT_EQ(bench.type(2, 5), 0) << "a cell must be empty while its piece is moving";
    EXPECT_FALSE(bench.field().weCanMove());
    bench.settle();
    bench.run(1);
    EXPECT_EQ(bench.count("4"), 3);
    EXPECT_EQ(bench.logged("collect"), (std::vector<std::string>{"collect {x:0,y:6}", "collect {x:1,y:6}", "collect {x:2,y:6}"}));
    EXPECT_EQ(countOf(bench.logged("match")), 1);
    EXPECT_EQ(bench.picture().find('0'), std::string::npos) << bench.picture();
    EXPECT_TRUE(bench.isOpen());
}

TEST_F(Turn, SwapWithoutAMatchIsReverted) {
    FieldBench bench(quietField);
    bench.swipe(2, 2, 1, 0);
    EXPECT_EQ(bench.settle(), 16);
    EXPECT_EQ(bench.picture(), quietField);
    EXPECT_EQ(bench.main->gdata->movesLeft(), 20);
    EXPECT_TRUE(bench.logged("event do_move").empty());
    EXPECT_EQ(bench.field().selectedBall, nullptr);
    EXPECT_EQ(bench.logged("step"), std::vector<std::string>{"step resetSelect"});
}

TEST_F(Turn, SecondTapSwapsOnlyAdjacentPieces) {
    FieldBench bench(quietField);
    const auto selected = [&] { return bench.field().selectedBall; };
    // Taps a piece, the same piece again, a piece two cells away, and a diagonal neighbour of that piece.
    for (const auto& [column, row] : {std::pair{3, 3}, {3, 3}, {5, 3}, {6, 4}}) {
        bench.press(column, row);
        EXPECT_EQ(selected(), bench.cell(column, row).ball());
    }
    bench.field().currentBoosterId = 1;
    bench.press(6, 3);
    EXPECT_TRUE(bench.isOpen()) << "a tap must not swap pieces while a booster is selected";
    bench.field().currentBoosterId = 0;
    bench.press(0, 0);
    bench.press(0, 0); // a second press on the selected piece changes nothing
    bench.press(0, 1);
    EXPECT_FALSE(bench.isOpen());
    bench.settle();
    EXPECT_EQ(selected(), nullptr);
}

TEST_F(Turn, IgnoredTapDoesNotAffectLaterTaps) {
    FieldBench bench(threeTomatoes, rt::Value::record({{"cellMap", mapOf(with(emptyMap, 7, 0, "53"))}}));
    bench.press(2, 5);
    bench.press(7, 0); // ignored, because leaves hold this piece
    bench.press(2, 6);
    EXPECT_FALSE(bench.isOpen());
    bench.press(6, 6); // ignored, because the field is locked
    bench.settle();
    bench.field().click(*bench.cell(6, 6).ball(), true, 0, 1);
    EXPECT_FALSE(bench.isOpen());
    bench.settle();
}

TEST_F(Turn, PieceBesideAMatchCountsTwiceTowardsTarget) {
    const std::string corner = with(withColumn(with(quietField, 1, 4, "4 4"), 0, 5, "4 4"), 0, 3, "4");
    FieldBench bench(corner,
                     rt::Value::record({{"questRequirements", rt::Value::record({{"1", 9}, {"2", 9}, {"3", 9}, {"6", 9}})},
                                        {"cellMap", mapOf(with(emptyMap, 2, 3, "51"))}}));
    bench.cell(1, 3).setSnow(1);
    bench.swipe(0, 3, 0, 1);
    bench.run(0.2);
    const auto value = [&](int column, int row) { return bench.cell(column, row).ball()->extraValue(); };
    EXPECT_EQ(value(1, 5), 2) << "this piece must gain 2, because it touches two cells of the match";
    EXPECT_EQ(value(2, 5), 1);
    EXPECT_EQ(value(1, 3), 0);
    EXPECT_EQ(bench.cell(1, 3).ball()->extraValuePermanent(), 1)
        << "a piece under snow must not lose the gained value after the next move";
    EXPECT_EQ(value(2, 3), 0) << "a piece under leaves must not gain value";
}

TEST_F(Turn, PieceBesideAMatchOfFourCountsThreeTimesTowardsTarget) {
    FieldBench bench(with(with(quietField, 0, 4, "6 6 6"), 3, 3, "6"),
                     rt::Value::record({{"questRequirements", rt::Value::record({{"2", 9}})}}));
    bench.swipe(3, 3, 0, 1);
    bench.run(0.2);
    EXPECT_EQ(bench.cell(1, 5).ball()->extraValue(), 2);
}

TEST_F(Turn, FiveMatchingPiecesCreateASuperVegetable) {
    FieldBench bench(with(with(quietField, 0, 4, "6 6 6 6"), 4, 3, "6"));
    bench.swipe(4, 3, 0, 1);
    bench.settle();
    EXPECT_EQ(bench.type(4, 4), BallType::MELON) << bench.picture();
    EXPECT_EQ(bench.subtype(4, 4), BaseBall::SUPERBOMB_MELON);
    EXPECT_EQ(bench.logged("transform"), std::vector<std::string>{"transform {x:4,y:4} to -1_4"});
    EXPECT_GE(countOf(bench.logged("collect")), 4);
}

// While the game is in the background, timers continue, but animations stand still.
TEST_F(Turn, TurnFinishesEvenIfGameGoesToBackground) {
    // In the first round, the move creates a super melon. In the second round, the move lets two L bombs explode.
    for (const char* row : {"6 6 6 6", "1 1 21 21"}) {
        for (double moment = 0; moment < 2; moment += 0.1) {
            SCOPED_TRACE(fmt::format("row {}, game in the background after {:.1f} s", row, moment));
            FieldBench bench(with(with(quietField, 0, 4, row), 4, 3, std::string(row, 1)));
            bench.swipe(4, 3, 0, 1);
            bench.run(moment);
            rt::app().stopEngine();
            bench.run(3);
            rt::app().startEngine();
            bench.settle();
            EXPECT_TRUE(bench.isOpen());
            bench.run(1);
        }
    }
}

TEST_F(Turn, PiecesAboveAGapFallTogetherThenBounce) {
    FieldBench bench(quietField);
    bench.removeAndFall(3, 7);
    bench.settle();
    EXPECT_EQ(bench.logged("pack"), (std::vector<std::string>{"pack of 8", "pack of 8"}));
    EXPECT_EQ(countOf(bench.logged("move")), 7);
    EXPECT_EQ(countOf(bench.logged("add")), 1);
    EXPECT_EQ(countOf(bench.logged("jump")), 8);
    const auto secondPack = std::ranges::find(bench.log, "jump {x:3,y:7} x1.1", &FieldBench::Line::text);
    ASSERT_NE(secondPack, bench.log.end()) << "when all pieces have landed, they must bounce, beginning with the lowest piece";
}

TEST_F(Turn, BreakingGlassUncoversRichSoil) {
    FieldBench bench(quietField, rt::Value::record({{"questRequirements", rt::Value::record({{"c51", 2}})}}));
    bench.cell(2, 2).changeGroundType(CellGroundType::GLASS_1_2);
    for (int hit = 0; hit < 3; ++hit) {
        bench.cell(2, 2).updateGroundType();
        bench.run(1);
    }
    EXPECT_EQ(bench.cell(2, 2).getGroundType(), CellGroundType::RICH);
    bench.run(2);
    EXPECT_EQ(bench.count("c51"), 1);
}

TEST_F(Turn, FieldWithoutPossibleMovesIsShuffled) {
    // The cherry bomb and the tomato under a web must stay in their cells.
    const std::string stuck = with(with(with(quietField, 2, 2, "84"), 6, 6, "4"), 5, 7, "3");
    FieldBench bench(stuck, rt::Value::record({{"cellMap", mapOf(with(emptyMap, 6, 6, "81"))}}));
    bench.settle();
    EXPECT_FALSE(bench.moves().empty());
    EXPECT_FALSE(BubbleSuggest::hasCombinations(bench.field().getFieldCells()));
    EXPECT_EQ(bench.subtype(2, 2), BaseBall::CHERRY_BOMB);
    EXPECT_EQ(bench.type(6, 6), BallType::TOMATO);
    const auto sorted = [](std::string picture) {
        std::ranges::sort(picture);
        return picture;
    };
    EXPECT_EQ(sorted(bench.picture()), sorted(stuck));
    for (const auto& row : bench.field().getFieldCells())
        for (const BubbleCell* cell : row) EXPECT_TRUE(cell->ball()->isPositionCorrect()) << cell->toString();
    EXPECT_TRUE(bench.isOpen());
}

// If no move is possible after the player's last move, the game prepares a new order of the pieces. If the player buys moves, the
// pieces must get this order.
TEST_F(Turn, PreparedShuffleIsUsedWhenPlayerBuysMoves) {
    const auto remixed = [](bool drawMeanwhile, bool snowMeanwhile) {
        FieldBench bench(quietField);
        rt::rules().reseed(7);
        bench.cell(6, 6).setSnow(3); // blocks the only move
        const std::string before = bench.picture();
        EXPECT_TRUE(bench.field().checkForPossibleMoves());
        EXPECT_EQ(bench.picture(), before);
        if (drawMeanwhile) rt::rules().unit();
        const BallPtr buried = bench.cell(1, 1).ball();
        if (snowMeanwhile) bench.cell(1, 1).setSnow(3);
        bench.field().lockField();
        bench.field().assurePossibleMoves();
        bench.settle();
        EXPECT_FALSE(bench.moves().empty());
        EXPECT_TRUE(!snowMeanwhile || bench.cell(1, 1).ball() == buried);
        return bench.picture();
    };
    EXPECT_EQ(remixed(false, false), remixed(true, false));
    remixed(false, true);
}

TEST_F(Turn, LevelEndsIfShufflingCannotCreateAMove) {
    std::string tomatoes;
    for (int i = 0; i < 64; ++i) tomatoes += i % 8 == 7 ? "4\n" : "4 ";
    FieldBench bench(tomatoes);
    bench.settle();
    EXPECT_EQ(bench.main->endCode(), BubbleMain::END_GAME_NO_POSSIBLES);
}

TEST_F(Turn, PieceInACellWithAMushroomCannotBeMatched) {
    FieldBench covered(threeTomatoes, rt::Value::record({{"cellMap", mapOf(with(emptyMap, 0, 6, "61 62 65"))}}));
    EXPECT_EQ(covered.picture().find("0 0 0 6 1 2 6 5"), threeTomatoes.find("4 4 5 6 1 2 6 5"));
    covered.settle();

    FieldBench bench(threeTomatoes);
    bench.cell(0, 6).changeCellType(CellType::MUSHROOM_2); // a mushroom appears, but the piece in this cell stays
    bench.swipe(2, 5, 0, 1);
    bench.settle();
    EXPECT_EQ(bench.logged("step"), std::vector<std::string>{"step resetSelect"});
}

TEST_F(Turn, AnimationEventFromEarlierLevelIsIgnored) {
    rt::OwnerRef ended;
    {
        FieldBench first(quietField);
        ended = first.field().ref();
    }
    FieldBench bench(threeTomatoes);
    bench.swipe(2, 5, 0, 1);
    const int flying = BubbleAnimator::actionsInProcessTotal();
    BubbleAnimator::dispatcher().dispatch(BubbleActionComplete(ended, {2, 6}, nullptr, BubbleAction::MOVE));
    EXPECT_EQ(BubbleAnimator::actionsInProcessTotal(), flying);
    bench.settle();
}

TEST_F(Turn, LevelWithOnlyOnePieceTypeCanStart) {
    FieldBench bench(". . . . . . . .\n. . . . . . . .\n. . . . . . . .\n. . . . . . . .\n"
                     ". . . . . . . .\n. . . . . . . .\n. . . . . . . .\n. . . . . . . .\n",
                     rt::Value::record({{"elementsChances", rt::Value::record({{"3", 1}})}}));
    EXPECT_EQ(bench.type(7, 7), 3);
    EXPECT_TRUE(bench.cell(7, 7).ball()->onStage()) << "the pieces must be visible";
}

TEST_F(Turn, RecreatingTheInitialFieldLeavesNoExtraPieces) {
    // With these pieces, no move is possible. So the game rejects each field that it creates for the start of the level.
    FieldBench bench(with(with(with(quietField, 0, 0, "700"), 6, 6, "4"), 5, 7, "3"));
    int shown = 0;
    for (const auto& child : bench.field().childList()) shown += dynamic_cast<BaseBall*>(child.get()) != nullptr;
    EXPECT_EQ(shown, 64);
    EXPECT_EQ(bench.type(1, 1), BallType::STORAGE_PART);
}

// The tutorial may request a hint while moves are still blocked, because collected pieces are flying to their counters.
TEST_F(Turn, RequestedHintWaitsUntilMovesAreAllowed) {
    FieldBench bench(threeTomatoes);
    bench.field().dispatcher.on(BubbleEvent::FIN_DO_STEP, &bench.field(), [&] {
        EXPECT_FALSE(bench.isOpen());
        bench.field().forceSuggest({{6, 6}, {7, 5}, {7, 7}});
    });
    bench.swipe(2, 5, 0, 1);
    bench.settle();
    bench.run(0.1);
    for (const auto& [column, row] : {std::pair{6, 6}, {5, 7}, {7, 7}})
        EXPECT_LT(bench.cell(column, row).ball()->currentImage->rotation(), -0.3) << "column " << column;
}

TEST_F(Turn, HintStillAppearsAfterASwapWithoutAMatch) {
    FieldBench bench(quietField);
    bench.run(BubbleSuggest::ANIMATION_TIMEOUT / 1000.0 - 0.05);
    bench.swipe(7, 7, -1, 0);
    bench.settle();
    bench.run(0.1);
    EXPECT_LT(bench.cell(7, 7).ball()->currentImage->rotation(), -0.3);
}

TEST_F(Turn, BombMadeFromSuperWatermelonIsVisible) {
    FieldBench bench(with(with(with(quietField, 0, 0, "62 2 3 2"), 2, 1, "2"), 2, 2, "2"));
    const BallPtr watermelon = bench.cell(0, 0).ball();
    bench.swipe(3, 0, -1, 0);
    bench.run(1.5);
    ASSERT_EQ(watermelon->getSubType(), BaseBall::TIMER_BOMB_WATERMELON);
    EXPECT_TRUE(watermelon->visible());
    EXPECT_EQ(watermelon->parent(), &bench.field());
}

TEST_F(Turn, HintNeverShowsAPieceUnderSnow) {
    FieldBench bench(quietField);
    BubbleSuggest suggest(bench.field());
    const BubbleSuggest::Cells line = suggest.getSuggestedComboCells();
    ASSERT_EQ(line.size(), 3u);
    line[0]->setSnow(3);
    EXPECT_TRUE(suggest.getSuggestedComboCells().empty()) << "a hint must never point at a piece under snow";
}
