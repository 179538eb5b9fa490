#include "app/Display.h"
#include "base/GuiEvent.h"
#include "data/ShopListItems.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/creatures/CherryBombTimer.h"
#include "level/balls/creatures/SnailBall.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/cells/SpiderCell.h"
#include "level/mechanics/SandWorm.h"
#include "level/mechanics/SnowballMachine.h"
#include "level/mechanics/SpawnBugManager.h"
#include "level/mechanics/UndergroundWorm.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"

using namespace hollyfen;

namespace {

// The tomatoes (code 4) always allow another move, so the game never shuffles the pieces. There are no peppers (code 1), so that
// tests can add and count peppers.
const std::string garden = "601 2 3 5 6 601 - -\n"
                           "2 3 5 6 601 2 - -\n"
                           "3 5 6 601 2 3 - -\n"
                           "5 6 601 2 3 5 - -\n"
                           "6 601 2 3 5 6 - 2\n"
                           "601 2 4 5 6 601 - 2\n"
                           "4 4 5 6 601 2 - 3\n"
                           "3 5 6 601 2 6 - 2\n";

class Garden : public TestLevel {
public:
    // `more`: JSON text with more members for the level's record.
    explicit Garden(const std::string& pieces, const std::string& more = {}, const std::string& overlays = emptyMap)
        : TestLevel(pieces, levelSettings(more, overlays)) {
        run(0.5);
    }

    void startMove() {
        int row = 4;
        for (const int kind : {2, 2, 3, 2}) field().addBall(7, row++, kind);
        swipe(7, 7, 0, -1);
    }
    void playMoves(int count = 1) {
        for (int i = 0; i < count; ++i) {
            startMove();
            runUntilReady();
        }
    }
    void runUntilLogged(const std::string& start) {
        const std::size_t before = loggedLines(start).size();
        for (int i = 0; i < 1200 && loggedLines(start).size() == before; ++i) run(1 / 60.0);
        EXPECT_GT(loggedLines(start).size(), before) << start;
    }
    void removeWithPick(int column, int row) {
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, ShopListItems::BOOST_PICK);
        EXPECT_TRUE(field().tryUseBooster(cell(column, row)));
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
        runUntilReady();
    }
    void explodePiece(int column, int row) {
        field().useBoosterOnBalls({cell(column, row).ball()});
        runUntilReady();
    }

    template <class Piece>
    Piece& piece(int column, int row) {
        return dynamic_cast<Piece&>(*cell(column, row).ball());
    }
    int pieceCount(int type, int subtype = -1) { return int(field().getCellsWithBallsOfType(type, subtype).size()); }
    std::string overlaysOfRow(int row) {
        std::string codes;
        for (int column = 0; column < 6; ++column) codes += (column ? " " : "") + std::to_string(cell(column, row).getCellType());
        return codes;
    }

private:
    static rt::Value levelSettings(const std::string& more, const std::string& overlays) {
        rt::Value record =
            *rt::json::parse(R"({"questRequirements": {"1": 50}, "elementsChances": {"2": 1, "3": 1, "5": 1, "6": 1}})");
        const rt::Value added = rt::json::parse("{" + more + "}").value();
        for (const auto& [key, value] : added.members()) record.set(key, value);
        record.set("cellMap", createGrid(overlays));
        return record;
    }
};

class Hazards : public SteppedApp {};

} // namespace

// -- Cherry bombs

TEST_F(Hazards, CherryBombCountdownContinuesAfterMovesAreBought) {
    Garden testLevel(replaceInRow(garden, 5, 2, "84"), R"("cherryBombs": {"25": 2})");
    const auto badge = [&] {
        testLevel.run(0.25);
        return testLevel.piece<CherryBombBall>(5, 2).countdownTimer()->text();
    };
    EXPECT_EQ(badge(), "02");
    testLevel.playMoves();
    EXPECT_EQ(badge(), "01");
    testLevel.playMoves();
    EXPECT_EQ(testLevel.main->outcome(), 13);
    EXPECT_EQ(badge(), "00");
    testLevel.main->dispatcher.dispatch(BubbleEvent(BubbleEvent::ADD_MOVES, rt::Value(5)));
    EXPECT_EQ(badge(), "05");
    testLevel.playMoves();
    EXPECT_EQ(badge(), "04");
    EXPECT_TRUE(testLevel.isOpen());
}

TEST_F(Hazards, CherryBombCollectedInItsLastTurnDoesNotExplode) {
    // The bug (code 91) sits on a pepper, and the cherry bomb (code 81) counts as a pepper too. When the bug climbs one row, its
    // pepper moves with it and completes a line of three peppers. So the cherry bomb is collected.
    Garden testLevel(replaceInRow(replaceInRow(garden, 2, 2, "91"), 3, 1, "81 1"), R"("cherryBombs": {"13": 1})");
    testLevel.playMoves();
    EXPECT_GE(testLevel.collectedCount("1"), 2);
    EXPECT_FALSE(testLevel.hasEnded()) << testLevel.main->outcome();
}

TEST_F(Hazards, CherryBombLimitCountsOnlyBombsOnTheField) {
    Garden testLevel(replaceInRow(garden, 2, 0, "81 84 81"));
    rt::make<CherryBombBall>(); // this bomb is not added to the field, so it must not be counted
    EXPECT_EQ(CherryBombBall::createdCount(), 3);
    auto& bomb = testLevel.piece<CherryBombBall>(2, 0);
    bomb.transformWithoutEvent(BallType::INHERIT);
    EXPECT_NE(bomb.countdownTimer(), nullptr);
    bomb.transformWithoutEvent(BaseBall::L_BOMB);
    EXPECT_EQ(bomb.countdownTimer(), nullptr);
    EXPECT_EQ(CherryBombBall::createdCount(), 2);
    testLevel.removeWithPick(4, 0);
    EXPECT_EQ(CherryBombBall::createdCount(), 1);
    EXPECT_EQ(testLevel.collectedCount("1"), 1) << "the removed cherry bomb must count as a pepper";
}

// -- Insects, which the code calls bugs

TEST_F(Hazards, LevelIsLostAfterAnInsectHasClimbedToTheTop) {
    Garden testLevel(replaceInRow(garden, 2, 2, "93"));
    const BallPtr bug = testLevel.cell(2, 2).ball(), above = testLevel.cell(2, 1).ball();
    testLevel.playMoves();
    EXPECT_EQ(testLevel.cell(2, 1).ball(), bug);
    EXPECT_EQ(testLevel.cell(2, 2).ball(), above);
    EXPECT_TRUE(bug->isPositionCorrect() && above->isPositionCorrect());
    testLevel.playMoves();
    EXPECT_EQ(testLevel.cell(2, 0).ball(), bug);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 18);
    testLevel.playMoves();
    EXPECT_TRUE(bug->isDisposed());
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 0);
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_LOSE_MOVE);
}

TEST_F(Hazards, InsectClimbsUnlessBlocked) {
    struct Case {
        const char *pieces, *overlays; // codes in the bug's column, from top to bottom; 91 is the bug
        int rowAfterOneMove;           // the bug's row after the first move
        int attacksAfter; // the bug attacks after this number of moves, and the player loses the level; 0: the bug never attacks
    };
    const Case table[] = {
        {"91", "0", 0, 2},          // the bug starts in the top cell and waits for one turn
        {"- 91", "0", 1, 2},        // the column has no cell in row 0, so the bug is already at the top
        {"3 - 91", "0", 0, 2},      // the bug climbs over a missing cell
        {"3 602 91", "0", 1, 3},    // the bug climbs past a chrysalis
        {"3 501 91", "0", 2, 0},    // goo stops the bug
        {"3 603 91", "0", 2, 0},    // a butterfly stops the bug
        {"3 5 91", "0 81", 2, 0},   // a web on the piece above stops the bug
        {"3 5 91", "0 0 51", 2, 0}, // leaves hold the bug
        {"91", "81", 0, 0},         // a web holds the bug in the top cell
    };
    for (const auto& [pieces, overlays, rowAfterOneMove, attacksAfter] : table) {
        SCOPED_TRACE(fmt::format("pieces {}, overlays {}", pieces, overlays));
        Garden testLevel(replaceInColumn(garden, 2, 0, pieces), {}, replaceInColumn(emptyMap, 2, 0, overlays));
        testLevel.playMoves();
        EXPECT_EQ(testLevel.pieceSubtype(2, rowAfterOneMove), BaseBall::BUG_BALL);
        int moves = 1;
        for (; moves < 4 && !testLevel.hasEnded(); ++moves) testLevel.playMoves();
        EXPECT_EQ(testLevel.hasEnded() ? moves : 0, attacksAfter);
    }
}

TEST_F(Hazards, NewInsectsAppearAtTheConfiguredInterval) {
    struct Case {
        const char* quota;
        std::vector<std::pair<int, int>> turns; // for each turn: number of moves used so far, number of bugs on the field
        std::vector<int> made;                  // number of bugs that must be created in each turn
    };
    const Case table[] = {
        {R"("min": 2)", {{1, 0}, {2, 1}, {3, 2}, {4, 3}}, {2, 1, 0, 0}},
        {R"("period": 3)", {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {6, 5}}, {0, 0, 1, 0, 0, 1}},
        {R"("period": 2, "min": 1)", {{1, 1}, {2, 0}, {3, 1}}, {0, 2, 0}},
        // After the second turn, the player buys moves, which lowers the number of used moves.
        {R"("period": 1, "min": 1)", {{1, 1}, {2, 1}, {1, 0}, {2, 0}}, {1, 1, 0, 1}},
        // The player has lost 20 moves at once through the attack of a bug. These moves count as only one turn.
        {R"("period": 2)", {{20, 0}, {20, 0}}, {0, 1}},
    };
    for (const auto& [quota, turns, expected] : table) {
        Garden testLevel(garden, fmt::format(R"("spawnConfig": {{"91": {{{}}}}})", quota));
        SpawnBugManager& spawner = *testLevel.main->gameState->getSpawnManager();
        BubbleField::Cells nests;
        for (int column = 0; column < 6; ++column) nests.push_back(&testLevel.cell(column, 7));
        std::vector<int> made;
        for (const auto& [movesUsed, bugs] : turns) {
            const int before = testLevel.pieceCount(-1, BaseBall::BUG_BALL);
            spawner.updateTurn(movesUsed);
            spawner.spawnBug(nests, BubbleField::Cells(std::size_t(bugs)));
            made.push_back(testLevel.pieceCount(-1, BaseBall::BUG_BALL) - before);
        }
        EXPECT_EQ(made, expected) << quota;
    }
}

TEST_F(Hazards, NewInsectStartsToClimbAfterTheNextMove) {
    const std::string keys = rt::json::write(createGrid(replaceInRow(emptyMap, 3, 3, "7 7")));
    Garden testLevel(replaceInRow(garden, 3, 3, "82"), R"("spawnConfig": {"91": {"min": 1}}, "keyMap": )" + keys);
    testLevel.playMoves();
    EXPECT_EQ(testLevel.pieceSubtype(4, 3), BaseBall::BUG_BALL)
        << "the bug must replace this vegetable, because a cherry bomb cannot become a bug";
    EXPECT_EQ(testLevel.pieceType(4, 3), 3);
    testLevel.playMoves();
    EXPECT_EQ(testLevel.pieceSubtype(4, 2), BaseBall::BUG_BALL);
    EXPECT_EQ(testLevel.pieceCount(-1, BaseBall::BUG_BALL), 1);
}

// -- Worms

TEST_F(Hazards, MatchedWormsBecomeChrysalisThenButterfly) {
    const auto match = [](const std::string& stage, int grown, int butterflies) {
        Garden testLevel(replaceInColumn(garden, 7, 4, stage + " " + stage + " 3 " + stage), R"("questRequirements": {"10": 5})");
        const BallPtr moved = testLevel.cell(7, 7).ball();
        testLevel.swipe(7, 7, 0, -1);
        testLevel.runUntilReady();
        EXPECT_EQ(moved->type, grown);
        EXPECT_EQ(moved->isDisposed(), butterflies > 0);
        EXPECT_EQ(testLevel.collectedCount("10"), butterflies);
    };
    match("601", 602, 0);
    match("602", BallType::WORM, 1);
    match("603", BallType::WORM, 3); // these pieces are already butterflies, so all three are collected
}

TEST_F(Hazards, MagicWandTurnsWormIntoChrysalisThenButterfly) {
    Garden testLevel(garden, R"("questRequirements": {"10": 5})");
    testLevel.removeWithPick(3, 2);
    EXPECT_EQ(testLevel.pieceType(3, 2), 602);
    testLevel.removeWithPick(3, 2);
    EXPECT_EQ(testLevel.collectedCount("10"), 1);
}

// -- Snails

TEST_F(Hazards, SnailEatsItsNeighbourAndLeavesGooBehind) {
    const std::string walledIn = replaceInRow(replaceInRow(replaceInRow(garden, 3, 1, "501"), 2, 2, "501 500 501"), 3, 3, "501");
    for (const auto& [column, row] : {std::pair{3, 1}, {2, 2}, {4, 2}, {3, 3}}) {
        Garden testLevel(replaceInRow(walledIn, column, row, "81"), R"("snails": {"23": 4})");
        const BallPtr snail = testLevel.cell(3, 2).ball();
        testLevel.playMoves();
        EXPECT_EQ(testLevel.cell(column, row).ball(), snail);
        EXPECT_TRUE(snail->isPositionCorrect() && snail->scaleX() == 1 && snail->scaleY() == 1 && snail->pivotY() == 0);
        EXPECT_EQ(testLevel.piece<SnailBall>(column, row).hitPoints(), 4);
        EXPECT_EQ(testLevel.pieceType(3, 2), BallType::GOO);
        EXPECT_EQ(testLevel.collectedCount("1"), 0);
        EXPECT_EQ(CherryBombBall::createdCount(), 1);
    }
}

TEST_F(Hazards, PieceBetweenTwoSnailsIsEatenOnlyOnce) {
    Garden testLevel(replaceInRow(replaceInRow(garden, 1, 0, "2 500 1 500 91"), 2, 1, "5 6 3"), R"("snails": {"02": 1, "04": 1})",
                     replaceInRow(replaceInRow(emptyMap, 1, 0, "81"), 2, 1, "51 0 81"));
    testLevel.playMoves();
    EXPECT_EQ(testLevel.loggedLines("snail"), std::vector<std::string>{"snail {x:2,y:0} > {x:3,y:0}"});
}

TEST_F(Hazards, BombsDamageSnailsMoreThanMatchesDo) {
    Garden testLevel(replaceInRow(garden, 0, 7, "501 500 501"),
                     R"("snails": {"71": 5}, "questRequirements": {"500": 2, "501": 9})");
    auto& snail = testLevel.piece<SnailBall>(1, 7);
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilLogged("collect");
    EXPECT_EQ(snail.hitPoints(), 4);
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.collectedCount("501"), 2);
    const BubbleCell& home = *testLevel.field().getCellsWithBallsOfType(BallType::SNAIL).at(0);
    snail.setHitPoints(4); // other matches in this turn may have damaged the snail
    testLevel.field().addBall(home.x, 0, 21);
    testLevel.field().useBoosterOnBalls({testLevel.cell(home.x, 0).ball()});
    EXPECT_EQ(snail.hitPoints(), 1);
    testLevel.runUntilReady();
    testLevel.field().addBall(home.x, 0, 21);
    testLevel.explodePiece(home.x, 0);
    EXPECT_EQ(testLevel.collectedCount("500"), 1);
}

// -- Spiders

TEST_F(Hazards, SpiderCoversItsRowWithWebsEverySecondMove) {
    Garden testLevel(replaceInRow(garden, 0, 2, "."), R"("spiders": {"20": [0, 2, 90]})", replaceInRow(emptyMap, 0, 2, "82"));
    testLevel.playMoves();
    EXPECT_EQ(testLevel.overlaysOfRow(2), "82 0 0 0 0 0");
    testLevel.playMoves();
    EXPECT_EQ(testLevel.overlaysOfRow(2), "82 81 81 81 81 81");
    testLevel.cell(2, 2).destroySpiderWeb();
    testLevel.cell(5, 2).destroySpiderWeb();
    testLevel.playMoves();
    EXPECT_EQ(testLevel.overlaysOfRow(2), "82 81 0 81 81 0");
    testLevel.playMoves();
    EXPECT_EQ(testLevel.overlaysOfRow(2), "82 81 81 81 81 81");
    EXPECT_EQ(testLevel.loggedLines("spider").back(), "spider {x:0,y:2} throws 2 towards 90");
}

// The turn must not end before all webs have landed, because they may block the last possible move.
TEST_F(Hazards, TurnEndsAfterSpiderWebsHaveLanded) {
    Garden testLevel(replaceInRow(garden, 0, 2, "."), R"("spiders": {"20": [0, 1, 90]})", replaceInRow(emptyMap, 0, 2, "82"));
    testLevel.startMove();
    testLevel.runUntilLogged("spider");
    testLevel.run(0.1);
    // While the game is in the background, timers continue, but flying webs stand still.
    rt::app().stopEngine();
    testLevel.run(1);
    rt::app().startEngine();
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.overlaysOfRow(2), "82 81 81 81 81 81");
}

TEST_F(Hazards, SpiderTurnsTowardsPiecesItCanCoverWithWebs) {
    struct Case {
        const char* entry;           // the spider's settings; data/levels/README.md explains the three numbers
        std::vector<int> directions; // the spider's direction after each move, in degrees
        int webs;                    // number of webs on the field after the last move
    };
    const Case table[] = {
        // The spider throws webs three times. After that, there is no piece left that the spider can cover with a web.
        {"[1, 1, 0]", {180, 225, 270, 270}, 3 + 5 + 5},
        {"[1, 2, 270]", {270, 180, 180, 225}, 3 + 5},
        {"[0, 1, 45]", {45, 45}, 0},
        {"[1, 0, 180]", {180, 180}, 0},
    };
    for (const auto& [entry, expected, webs] : table) {
        Garden testLevel(replaceInColumn(garden, 5, 0, ". 2 3 5 - - - -"), fmt::format(R"("spiders": {{"05": {}}})", entry),
                         replaceInRow(emptyMap, 5, 0, "82"));
        std::vector<int> directions;
        while (directions.size() < expected.size()) {
            testLevel.playMoves();
            directions.push_back(dynamic_cast<SpiderCell&>(*testLevel.cell(5, 0).cellView()->cellForeground).direction());
        }
        EXPECT_EQ(directions, expected) << entry;
        EXPECT_EQ(testLevel.field().getCountByType(CellType::SPIDER_WEB), webs) << entry;
    }
}

TEST_F(Hazards, RemovedObstacleIsCountedOnlyOnce) {
    for (const auto& [overlay, key] : {std::pair{"81", "c81"}, {"71", "c71"}, {"101", "c21"}}) {
        Garden testLevel(replaceInRow(garden, 2, 0, "."), fmt::format(R"("questRequirements": {{"{}": 5}})", key),
                         replaceInRow(emptyMap, 2, 0, overlay));
        while (!testLevel.cell(2, 0).isBlank()) testLevel.cell(2, 0).upgradeCellType();
        testLevel.run(0.1);
        EXPECT_EQ(testLevel.collectedCount(key), 0) << key;
        testLevel.run(3);
        EXPECT_EQ(testLevel.collectedCount(key), 1) << key;
    }
}

// -- Snow

TEST_F(Hazards, SnowFallsPeriodicallyAndMeltsInThreeMoves) {
    Garden testLevel(garden, R"("throwSnowPeriod": 4, "throwSnowBalls": 2)");
    const auto snow = [&] { // returns one digit for each cell under snow: the depth of the snow
        std::string levels;
        for (const BubbleCell* cell :
             testLevel.field().getEffectTargetCandidates([](const BubbleCell& c) { return c.isSnowCovered(); }))
            levels += std::to_string(cell->snowDepth());
        return levels;
    };
    for (const char* expected : {"", "", "", "33", "22", "11", "", "33"}) {
        int reports = 0;
        // Calls act(), as the game does after each move. The test makes no real moves, because the snow may block all of them.
        testLevel.main->gameState->getSnowballMachine()->act([&] { ++reports; });
        testLevel.run(1.5);
        EXPECT_EQ(reports, 1);
        EXPECT_EQ(snow(), expected);
    }
    EXPECT_EQ(testLevel.loggedLines("snowball").size(), 4u);
}

TEST_F(Hazards, PieceFallsWhenTheSnowOnItMelts) {
    Garden testLevel(replaceInColumn(garden, 2, 0, "1"), R"("throwSnowPeriod": 9, "throwSnowBalls": 1)");
    const BallPtr held = testLevel.cell(2, 0).ball();
    testLevel.cell(2, 0).setSnowDepth(1);
    testLevel.cell(2, 1).clearFromBall();
    // Put goo beside the snow. Goo cannot move, so no piece from the sides can slide into the empty cell.
    for (const int column : {1, 3}) testLevel.field().addBall(column, 0, BallType::GOO);
    testLevel.playMoves();
    EXPECT_EQ(testLevel.cell(2, 1).ball(), held);
    EXPECT_EQ(held->extraValuePermanent(), 3);
}

// -- The sand worm

TEST_F(Hazards, SandWormHoleClosesAfterFourMoves) {
    Garden testLevel(replaceInRow(garden, 2, 1, "81"), R"("sandWorm": 1)");
    const SandWorm& worm = *testLevel.main->gameState->getSandWorm();
    // The worm circles around the piece that it will eat. Returns the largest distance between the worm and this piece, in cells.
    const auto distance = [&] {
        testLevel.run(1);
        double farthest = 0;
        for (int i = 0; i < 42; ++i, testLevel.run(0.1))
            farthest =
                std::max(farthest, (worm.undergroundWorm()->headPosition() - testLevel.cell(2, 1).getCenterPoint()).length());
        return farthest / BubbleCell::CELL_SIZE;
    };
    EXPECT_GT(distance(), 2.5);
    testLevel.playMoves(2);
    EXPECT_NEAR(distance(), 1.2, 0.05);
    std::vector<int> types;
    for (int i = 0; i < 5; ++i) {
        testLevel.playMoves();
        types.push_back(testLevel.pieceType(2, 1));
    }
    EXPECT_EQ(types, (std::vector{31, 33, 33, 33, 33}));
    EXPECT_EQ(testLevel.collectedCount("1"), 0);
    EXPECT_EQ(CherryBombBall::createdCount(), 0);
    testLevel.playMoves();
    EXPECT_TRUE(testLevel.cell(2, 1).ball() && testLevel.pieceType(2, 1) != 33) << testLevel.pieceCodes();
}

TEST_F(Hazards, SandWormEatsAnotherPieceIfItsVictimIsGone) {
    struct Case {
        const char* name;
        // Changes the field after the second move. At this time, the worm circles around its victim, the piece in the top left
        // cell.
        std::function<void(Garden&)> change;
        // One text for each of the moves 3 to 6: the cell where the worm eats after this move, or empty if the worm eats nothing.
        std::vector<std::string> meals;
    };
    const auto replant = [](int column, int row) {
        return [=](Garden& testLevel) {
            testLevel.field().addBall(0, 0, 602);
            testLevel.field().addBall(column, row, 1);
        };
    };
    const Case table[] = {
        {"other food is one cell away", replant(1, 1), {"{x:1,y:1}", "", "", ""}},
        {"other food is three cells away", replant(3, 1), {"", "", "{x:3,y:1}", ""}},
        {"other food is five cells away", replant(5, 1), {"", "", "", "{x:5,y:1}"}},
        {"other food is in the bottom row", replant(3, 7), {"", "", "", "{x:3,y:7}"}},
        {"the victim is under snow", [](Garden& testLevel) { testLevel.cell(0, 0).setSnowDepth(3); }, {"", "", "", ""}},
        {"the victim is under leaves",
         [](Garden& testLevel) { testLevel.cell(0, 0).changeCellType(CellType::LEAVES_1); },
         {"{x:0,y:0}", "", "", ""}},
    };
    for (const auto& [name, change, expected] : table) {
        Garden testLevel(replaceInRow(garden, 0, 0, "1"), R"("sandWorm": 1)");
        testLevel.playMoves(2);
        change(testLevel);
        std::vector<std::string> meals;
        while (meals.size() < expected.size()) {
            testLevel.log.clear();
            testLevel.playMoves();
            const auto eaten = testLevel.loggedLines("worm eats ");
            meals.push_back(eaten.empty() ? "" : eaten[0].substr(10));
        }
        EXPECT_EQ(meals, expected) << name;
    }
}

TEST_F(Hazards, SandWormRemovedByMagicWandLeavesNoHole) {
    Garden testLevel(replaceInRow(replaceInRow(garden, 0, 0, "1"), 4, 0, "33"), R"("sandWorm": 1)");
    testLevel.playMoves(3);
    testLevel.removeWithPick(0, 0);
    testLevel.field().addBall(2, 1, 1);
    testLevel.playMoves(5);
    EXPECT_EQ(testLevel.loggedLines("worm eats").size(), 1u);
    EXPECT_EQ(testLevel.pieceCount(BallType::SAND_WORM_HOLE) + testLevel.pieceCount(BallType::SAND_WORM_ATTACK), 0);
}

// -- Mushrooms

TEST_F(Hazards, RipeMushroomInfectsThreeCells) {
    Garden testLevel(replaceInRow(garden, 1, 7, "."), {}, replaceInRow(emptyMap, 1, 7, "64"));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilLogged("hit");
    const auto reserved = testLevel.field().getEffectTargetCandidates([](const BubbleCell& cell) { return cell.isReserved; });
    EXPECT_EQ(reserved.size(), 3u);
    testLevel.runUntilReady();
    for (const BubbleCell* cell : reserved)
        EXPECT_TRUE(cell->isMushroom() && !cell->ball() && !cell->isReserved) << cell->toString();
}

// -- Creatures that disappear while they act

TEST_F(Hazards, TurnEndsEvenIfCreatureIsRemovedDuringItsAction) {
    struct Case {
        const char *piece, *overlay, *more, *step;
        int movesBefore;
    };
    const Case table[] = {
        {"93", "0", "", "chain moveBug", 0},
        {"93", "0", "", "chain moveBug", 2},
        {"500", "0", R"("snails": {"22": 3})", "chain sandwormComplete", 0},
        {".", "82", R"("spiders": {"22": [1, 1, 0]})", "chain afterMoveStart", 0},
        {"1", "0", R"("sandWorm": 1)", "chain swampComplete", 2},
    };
    for (const auto& [piece, overlay, more, step, movesBefore] : table) {
        SCOPED_TRACE(fmt::format("piece {}, overlay {}, {}", piece, overlay, step));
        Garden testLevel(replaceInRow(garden, 2, 2, piece), more, replaceInRow(emptyMap, 2, 2, overlay));
        BallPtr creature = testLevel.cell(2, 2).ball();
        testLevel.playMoves(movesBefore);
        testLevel.log.clear();
        testLevel.startMove();
        testLevel.runUntilLogged(step);
        if (creature && !creature->isBug() && !creature->isSnail()) creature = testLevel.cell(2, 2).ball();
        if (creature) {
            testLevel.field().getCellByPosition(*creature->pos()).setBall(nullptr);
            creature->dispose();
        } else {
            testLevel.cell(2, 2).cellView()->dispose();
        }
        testLevel.runUntilReady();
        testLevel.run(3);
        EXPECT_EQ(testLevel.loggedLines("chain").size(), 12u);
        EXPECT_TRUE(testLevel.isOpen());
    }
}
