#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/balls/storages/MiniBasketBall.h"
#include "level/balls/storages/PizzaBall.h"
#include "level/balls/storages/StorageSticker.h"
#include "level/dialogs/HelpJammedFriend.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"

using namespace hollyfen;

namespace {

// This field contains only peppers, pumpkins and melons, and no other vegetables fall in. The tests add the vegetables that a
// basket, cauldron or pizza needs.
const std::string fieldWithThreeVegetables = "1 3 6 1 3 6 1 3\n"
                                             "3 6 1 3 6 1 3 6\n"
                                             "6 1 3 6 1 3 6 1\n"
                                             "1 3 6 1 3 6 1 3\n"
                                             "3 6 1 3 6 1 3 6\n"
                                             "6 1 3 6 1 3 6 1\n"
                                             "1 3 6 1 3 6 1 3\n"
                                             "3 6 1 3 6 1 1 6\n";

struct BasketsCauldronsAndPizzas : SteppedApp {
    std::unique_ptr<TestLevel> testLevel;

    // Opens a level with a basket, cauldron or pizza at column 1, row 3. By default, the level asks for two of these pieces, so
    // the level does not end when this one is full.
    template <class Kind = StorageBall>
    Kind& openLevelWithStorage(int code, const std::string& config, const std::string& more = R"("type": "move")") {
        const std::string text = fmt::format(R"({{"{}": {{"13": {}}}, "questRequirements": {{"{}": 2}}, {}}})",
                                             code == BallType::PIZZA ? "pizza" : "baskets", config, code, more);
        rt::Value record = *rt::json::parse(text);
        record.set("elementsChances", *rt::json::parse(R"({"1": 1, "3": 1, "6": 1})"));
        testLevel.reset();
        testLevel = std::make_unique<TestLevel>(replaceInRow(fieldWithThreeVegetables, 1, 3, std::to_string(code)), record);
        return dynamic_cast<Kind&>(*testLevel->cell(1, 3).ball());
    }
    // Makes a move that completes a line of three in row 2, directly above the basket, cauldron or pizza.
    void matchAbove(int vegetable) {
        for (const auto& [column, row] : {std::pair{1, 2}, {2, 2}, {3, 1}}) testLevel->field().addBall(column, row, vegetable);
        testLevel->swipe(3, 1, 0, 1);
        testLevel->runUntilReady();
    }
    static void fill(StorageBall& storage) {
        for (const StorageListItem& item : storage.items())
            while (storage.collectItem(item.ballType, {})) {
            }
    }
    bool hasStorage() const {
        return testLevel->field().hasAnyBallOfType(BallType::STORAGE_PART) || testLevel->cell(1, 3).ball()->isStorage();
    }
};

const std::string tomatoPizza = R"([{"4": 1}, {"4": 1}, {"4": 1}, {"4": 1}, {"4": 1}, {"4": 1}, {"4": 1}, {"4": 1}])";

} // namespace

TEST_F(BasketsCauldronsAndPizzas, BasketTakesOnePiecePerMatchUntilFull) {
    const StorageBall& basket = openLevelWithStorage(BallType::BASKET, R"({"2": 3, "5": 1})");
    matchAbove(BallType::TOMATO);
    for (const char* left : {"3", "2", "1"}) {
        EXPECT_EQ(basket.stickerAt(0).shownCountText(), left);
        matchAbove(BallType::WATERMELON);
    }
    EXPECT_EQ(basket.stickerAt(0).shownCountText(), "");
    EXPECT_TRUE(basket.stickerAt(0).isChecked());
    EXPECT_FALSE(basket.stickerAt(1).isChecked());
    EXPECT_EQ(testLevel->collectedCount("700"), 0);

    matchAbove(BallType::AUBERGINE);
    EXPECT_FALSE(hasStorage());
    EXPECT_EQ(testLevel->collectedCount("700"), 1);
    EXPECT_EQ(testLevel->pieceCodes().find('0'), std::string::npos) << "the cells of the basket must be refilled";
}

TEST_F(BasketsCauldronsAndPizzas, BasketTakesAdjacentPiecesRemovedByABooster) {
    struct Case {
        const char* name;
        std::vector<int> columns; // columns in which the booster removes a piece, in the row above the basket
        int tomatoesLeft;         // number of tomatoes that the basket still needs afterwards; at first, the basket needs 9
    };
    for (const Case& c :
         {Case{"one adjacent tomato", {1}, 8}, Case{"two adjacent tomatoes", {1, 2}, 7},
          Case{"a distant tomato, then an adjacent tomato", {5, 2}, 8}, Case{"a distant tomato and two peppers", {5, 3, 0}, 9}}) {
        const StorageBall& basket = openLevelWithStorage(BallType::BASKET, R"({"4": 9})");
        BubbleField::Balls taken;
        for (const int column : c.columns)
            taken.push_back(
                testLevel->field().addBall(column, 2, column == 3 || column == 0 ? BallType::PEPPER : BallType::TOMATO));
        testLevel->field().lockField();
        testLevel->field().useBoosterOnBalls(taken);
        testLevel->runUntilReady();
        EXPECT_EQ(basket.items()[0].requiredLeft, c.tomatoesLeft) << c.name;
    }
}

TEST_F(BasketsCauldronsAndPizzas, SnowOnOneCellBlocksTheWholeBasket) {
    const StorageBall& basket = openLevelWithStorage(BallType::BASKET, R"({"2": 3})");
    testLevel->cell(2, 4).setSnowDepth(1);
    matchAbove(BallType::WATERMELON);
    EXPECT_EQ(basket.items()[0].requiredLeft, 3);
}

TEST_F(BasketsCauldronsAndPizzas, ExplosionEmptiesAPartlyFilledMiniBasket) {
    struct Case {
        const char* name;
        int bomb;         // code of the special piece that explodes beside the basket
        bool hasSnow;     // true if snow covers the basket
        bool isRocking;   // true if the basket is still rocking after an earlier explosion
        int tomatoesLeft; // number of tomatoes that the basket needs after the explosion; before, it needed 2
    };
    const Case cases[] = {
        {"the basket loses all tomatoes", 21, false, false, 5},
        {"a tomato that the same explosion collects is not lost", 41, false, false, 4},
        {"a super pumpkin does not empty the basket", 63, false, false, 2},
        {"snow protects the basket", 21, true, false, 2},
        {"a rocking basket is not emptied again", 21, false, true, 2},
    };
    for (const Case& c : cases) {
        auto& basket = openLevelWithStorage<MiniBasketBall>(BallType::MINI_BASKET, R"({"4": 5})");
        if (c.isRocking) basket.overturn();
        for (int i = 0; i < 3; ++i) basket.collectItem(BallType::TOMATO, {});
        // This tomato is diagonally beside the bomb. Of the bombs in `cases`, only the bomb with the code 41 removes it.
        testLevel->field().addBall(1, 2, BallType::TOMATO);
        testLevel->cell(1, 3).setSnowDepth(c.hasSnow);
        testLevel->field().lockField();
        testLevel->field().useBoosterOnBalls({testLevel->field().addBall(2, 3, c.bomb)});
        testLevel->run(0.9); // short enough that new pieces cannot form another bomb yet
        EXPECT_EQ(basket.stickerAt(0).shownCountText(), std::to_string(c.tomatoesLeft)) << c.name;
        testLevel->runUntilReady();
        testLevel->run(MiniBasketBall::OVERTURN_TIME + 0.1);
        EXPECT_EQ(basket.parent(), &testLevel->field()) << c.name;
        EXPECT_LT((basket.localToOther({}, testLevel->field()) - testLevel->cell(1, 3).getZeroPoint()).length(), 0.01) << c.name;
    }
}

TEST_F(BasketsCauldronsAndPizzas, ExplosionDoesNotEmptyAFullMiniBasket) {
    openLevelWithStorage<MiniBasketBall>(BallType::MINI_BASKET, R"({"4": 1})");
    // Put a T bomb (a bomb that is created by a match in the shape of a T) beside the basket. The match that fills the basket
    // contains this bomb, so the bomb explodes in the same turn.
    testLevel->field().addBall(2, 3, 44);
    testLevel->field().addBall(2, 2, BallType::TOMATO);
    testLevel->field().addBall(2, 4, BallType::MELON);
    testLevel->field().addBall(2, 5, BallType::TOMATO);
    testLevel->swipe(2, 5, 0, -1);
    testLevel->runUntilReady();
    EXPECT_EQ(testLevel->collectedCount("705"), 1);
}

TEST_F(BasketsCauldronsAndPizzas, PizzaSliceCollectsOnlyAdjacentPieces) {
    struct Case {
        int turns;           // how often the pizza has rotated
        BubblePosition from; // the cell of the collected piece
        int sector;          // index of the slice that takes the piece; -1: no slice takes it
    };
    const Case cases[] = {
        {0, {2, 2}, 0},  {0, {3, 3}, 1},  {0, {3, 4}, 2},  {0, {2, 5}, 3},  {0, {1, 5}, 4}, {0, {0, 4}, 5},
        {0, {0, 3}, 6},  {0, {1, 2}, 7},  {1, {3, 3}, 0},  {1, {2, 2}, 7},  {7, {0, 3}, 7}, {8, {2, 2}, 0},
        {21, {0, 3}, 1}, {21, {3, 4}, 5}, {0, {0, 2}, -1}, {3, {3, 5}, -1},
    };
    for (const auto& [turns, from, sector] : cases) {
        SCOPED_TRACE(fmt::format("{} turns, from {}", turns, from.toString()));
        auto& pizza = openLevelWithStorage<PizzaBall>(BallType::PIZZA, tomatoPizza);
        for (int i = 0; i < turns; ++i) pizza.rotate();
        EXPECT_FALSE(pizza.collectItem(BallType::MELON, from));
        EXPECT_EQ(pizza.collectItem(BallType::TOMATO, from), sector >= 0);
        EXPECT_FALSE(pizza.collectItem(BallType::TOMATO, from));
        for (int i = 0; i < 8; ++i) EXPECT_EQ(pizza.stickerAt(std::size_t(i)).isVisible(), i != sector);
        if (sector < 0) continue;
        // Wait until the pizza has stopped rotating. The slice that took the piece must then be next to the cell `from`. The test
        // uses the position of the slice's sticker to check this.
        testLevel->run(0.5);
        const StorageSticker& sticker = pizza.stickerAt(std::size_t(sector));
        const rt::Point place = sticker.parent()->localToOther(sticker.position(), testLevel->field());
        EXPECT_LT((place - testLevel->field().getCellByPosition(from).getCenterPoint()).length(), BaseBall::SIZE);
    }
}

TEST_F(BasketsCauldronsAndPizzas, PizzaRotatesAfterEachMoveUnlessUnderSnow) {
    auto& pizza = openLevelWithStorage<PizzaBall>(BallType::PIZZA, tomatoPizza);
    const auto done = [&pizza] {
        std::string sectors;
        for (const StorageListItem& item : pizza.items()) sectors += item.requiredLeft == 0 ? 'x' : '.';
        return sectors;
    };
    matchAbove(BallType::TOMATO);
    EXPECT_EQ(done(), "x......x");
    testLevel->cell(2, 4).setSnowDepth(1);
    matchAbove(BallType::TOMATO);
    testLevel->cell(2, 4).setSnowDepth(0);
    matchAbove(BallType::TOMATO);
    EXPECT_EQ(done(), "x.....xx");
    for (int move = 0; move < 5; ++move) matchAbove(BallType::TOMATO);
    EXPECT_FALSE(hasStorage());
    EXPECT_EQ(testLevel->collectedCount("720"), 1);
}

TEST_F(BasketsCauldronsAndPizzas, PizzaThatNeedsAButterflyAcceptsAChrysalis) {
    auto& pizza = openLevelWithStorage<PizzaBall>(BallType::PIZZA, R"([{"10": 1})" + tomatoPizza.substr(tomatoPizza.find(',')));
    EXPECT_EQ(pizza.stickerAt(0).shownCountText(), "");
    EXPECT_FALSE(pizza.collectItem(BaseBall::WORM_TRANFORM_1, {2, 2}));
    EXPECT_TRUE(pizza.collectItem(BaseBall::WORM_TRANFORM_2, {2, 2}));
}

TEST_F(BasketsCauldronsAndPizzas, CauldronMakesConfiguredNumberOfPotions) {
    auto& cauldron = openLevelWithStorage<CauldronBall>(BallType::CAULDRON, R"({"2": 3, "4": 3, "charges": 2})");
    matchAbove(BallType::WATERMELON);
    EXPECT_TRUE(cauldron.isBoiling());
    testLevel->tap(2, 4);
    EXPECT_TRUE(testLevel->isOpen());
    for (const int vegetable : {2, 2, 4, 4, 4}) matchAbove(vegetable);
    ASSERT_TRUE(cauldron.isReadyToUse());
    EXPECT_EQ(cauldron.charges(), 1);
    const int moves = testLevel->level().gameState->movesLeft();

    const auto bomb = std::static_pointer_cast<CherryBombBall>(testLevel->field().addBall(6, 5, 85));
    testLevel->field().addBall(6, 6, 42);
    testLevel->tap(2, 4);
    testLevel->tap(6, 6); // the potion cannot be poured on a bomb
    testLevel->run(3);
    EXPECT_FALSE(testLevel->isOpen());
    testLevel->tap(6, 5);
    testLevel->runUntilReady();
    EXPECT_EQ(testLevel->pieceType(6, 5), BallType::AUBERGINE);
    EXPECT_EQ(testLevel->pieceSubtype(6, 5), BaseBall::L_BOMB);
    EXPECT_FALSE(bomb->countdownTimer());
    EXPECT_EQ(cauldron.stickerAt(0).shownCountText(), "3");

    fill(cauldron);
    testLevel->tap(1, 3);
    testLevel->field().addBall(7, 0, BallType::TOMATO);
    testLevel->tap(7, 0);
    testLevel->runUntilReady();
    EXPECT_FALSE(hasStorage());
    EXPECT_EQ(testLevel->collectedCount("710"), 1);
    EXPECT_EQ(testLevel->level().gameState->movesLeft(), moves);
}

TEST_F(BasketsCauldronsAndPizzas, VegetablesInCauldronDeterminePotionEffect) {
    const std::pair<const char*, int> recipes[] = {
        {R"({"4": 1, "2": 2, "charges": 2})", BaseBall::L_BOMB},
        {R"({"6": 1, "3": 1, "charges": 2})", BaseBall::T_BOMB},
        {R"({"1": 1, "5": 1, "charges": 2})", BaseBall::SUPERBOMB_TOMATO},
    };
    for (const auto& [config, subtype] : recipes) {
        fill(openLevelWithStorage(BallType::CAULDRON, config));
        testLevel->field().addBall(5, 1, BallType::TOMATO);
        testLevel->tap(1, 3);
        testLevel->tap(5, 1);
        testLevel->runUntilReady();
        EXPECT_EQ(testLevel->pieceSubtype(5, 1), subtype) << config;
    }
}

TEST_F(BasketsCauldronsAndPizzas, PotionWithoutValidTargetCannotBeSelected) {
    fill(openLevelWithStorage(BallType::CAULDRON, R"({"2": 1, "4": 1, "charges": 1})"));
    for (BubbleCell* cell : testLevel->field().getEffectTargetCandidates(BubbleCell::isVulnerableToCauldronPotion))
        cell->ball()->setSubType(BaseBall::T_BOMB);
    testLevel->tap(1, 3);
    EXPECT_TRUE(testLevel->field().isEnableMove());
}

TEST_F(BasketsCauldronsAndPizzas, LastPotionCanBeUsedWhenNoMovesAreLeft) {
    struct Case {
        const char* name;
        int charges;                     // how many potions the cauldron makes
        int cauldronTarget;              // the level's target: number of cauldrons that must be used up
        bool waitsForPotion;             // true if the level must wait until the player has used the potion
        int endCode;                     // how the level must end
        bool cherryBombExplodes = false; // true if a cherry bomb explodes in the last turn
    };
    for (const Case& c : {Case{"the last potion wins the level", 1, 1, true, BubbleMain::END_GAME_WIN},
                          Case{"a cherry bomb has exploded", 1, 1, false, BubbleMain::END_GAME_LOSE_MOVE, true},
                          Case{"the target is two cauldrons", 1, 2, true, BubbleMain::END_GAME_LOSE_MOVE},
                          Case{"the cauldron can make another potion", 2, 1, false, BubbleMain::END_GAME_LOSE_MOVE}}) {
        SCOPED_TRACE(c.name);
        const std::string more = fmt::format(R"("moveLimit": 1, "questRequirements": {{"710": {}}})", c.cauldronTarget);
        openLevelWithStorage(BallType::CAULDRON, fmt::format(R"({{"2": 1, "4": 1, "charges": {}}})", c.charges), more)
            .collectItem(BallType::TOMATO, {});
        if (c.cherryBombExplodes) static_cast<CherryBombBall&>(*testLevel->field().addBall(7, 7, 84)).setCountdownTime(1);
        matchAbove(BallType::WATERMELON);
        EXPECT_EQ(testLevel->isOpen(), c.waitsForPotion);
        if (c.waitsForPotion) {
            EXPECT_FALSE(testLevel->field().isEnableMove()) << "the game must not accept moves or boosters";
            const std::string before = testLevel->pieceCodes();
            for (const LevelPlayer::Move& move : testLevel->possibleMoves()) testLevel->makeMove(move);
            testLevel->run(30);
            EXPECT_EQ(testLevel->pieceCodes(), before);
            testLevel->tap(2, 4);
            testLevel->tap(5, 6);
            testLevel->runUntilReady();
        }
        EXPECT_EQ(testLevel->level().outcome(), c.endCode);
    }
}

TEST_F(BasketsCauldronsAndPizzas, FriendCanGiveExtraMovesBeforeLastPotionIsUsed) {
    openLevelWithStorage(BallType::CAULDRON, R"({"2": 1, "4": 1, "charges": 1})",
                         R"("moveLimit": 1, "questRequirements": {"710": 1, "1": 99})")
        .collectItem(BallType::TOMATO, {});
    matchAbove(BallType::WATERMELON);
    ASSERT_EQ(testLevel->field().phase(), BubbleField::Phase::OnlyPotionAllowed);
    HelpJammedFriend::getInstance().showHelp(Game::ON_QUEST, "");
    testLevel->run(2);
    HelpJammedFriend::getInstance().onBack();
    testLevel->run(3);
    EXPECT_EQ(testLevel->level().gameState->movesLeft(), 3);
    EXPECT_TRUE(testLevel->field().isEnableMove());
}

TEST_F(BasketsCauldronsAndPizzas, LevelEndsIfTimeRunsOutWhilePotionIsPoured) {
    rt::Value record = *rt::json::parse(R"({"id": 12, "type": "time", "timeLimit": 4,
        "baskets": {"13": {"2": 1, "4": 1, "charges": 1}}})");
    for (const bool wins : {false, true}) {
        record.set("questRequirements", rt::Value::record({{"2", wins ? 3 : 99}}));
        // The player pours the potion after the countdown has reached 1. `tenths` is the delay in tenths of a second.
        for (int tenths = 0; tenths < 20; ++tenths) {
            SCOPED_TRACE(fmt::format("{}, potion poured after {} tenths of a second", wins ? "win" : "loss", tenths));
            testLevel.reset();
            testLevel = std::make_unique<TestLevel>(replaceInRow(fieldWithoutMatches, 1, 3, "710"), record);
            matchAbove(BallType::WATERMELON);
            fill(dynamic_cast<StorageBall&>(*testLevel->cell(1, 3).ball()));
            // If the player wins, this bomb explodes before the level ends.
            testLevel->field().addBall(7, 7, BallType::TOMATO)->setSubType(BaseBall::T_BOMB);
            testLevel->tap(1, 3);
            while (testLevel->level().gameState->timeLeft() > 1) testLevel->run(0.1);
            testLevel->run(tenths / 10.0);
            testLevel->tap(5, 1);
            for (int seconds = 0; seconds < 60 && !testLevel->hasEnded(); ++seconds) testLevel->run(1);
            EXPECT_EQ(testLevel->level().outcome(), wins ? BubbleMain::END_GAME_WIN : BubbleMain::END_GAME_LOSE_TIME);
        }
    }
}
