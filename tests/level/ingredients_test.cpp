#include "data/KeyCellType.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/mechanics/IngredientsManager.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"

#include <set>

using namespace hollyfen;

namespace {

struct Ingredients : SteppedApp {
    static rt::Value parseSettings(const std::string& text) { return *rt::json::parse("{" + text + "}"); }
    static int pieceCount(TestLevel& testLevel, int type) { return int(testLevel.field().getCellsWithBallsOfType(type).size()); }
    // Returns the settings of a level in which each flask or box of this type turns three pieces into other pieces when it
    // breaks.
    static rt::Value cargoSettings(int type, const std::string& targets) {
        return parseSettings(
            fmt::format(R"("ingredients": {{"{}": {{"cargo": 3}}}}, "questRequirements": {{{}}})", type, targets));
    }
};

} // namespace

TEST(IngredientSupply, AddsIngredientsAtTheConfiguredInterval) {
    // The level's target is 5 ingredients.
    struct Case {
        const char* name;
        LevelData::PieceSupply supply; // type, period, min
        const char* history;           // c: ingredient created, x: ingredient collected, +: move made, -: move bought
        int due;                       // number of ingredients that must be created next
    };
    const Case cases[] = {
        {"the field is filled up to the minimum", {8, 0, 2}, "", 2},
        {"a collected pepperbox is replaced", {8, 0, 2}, "ccx", 1},
        {"the target needs only one more pepperbox", {8, 0, 2}, "ccxxccxx", 1},
        {"the target needs no more pepperboxes", {8, 1, 2}, "cccccxxxxx+++++++", 0},
        {"flasks are also created beyond the target", {800, 0, 1}, "cxcxcxcxcxcx", 1},
        {"the first period has not ended", {800, 4, 0}, "+++", 0},
        {"the first period has ended", {800, 4, 0}, "++++", 1},
        {"two periods have ended without a new flask", {800, 4, 0}, "++++++++", 2},
        {"a flask created before the end of the period does not count", {800, 4, 0}, "++c++", 1},
        {"one flask is enough for the minimum and the period", {800, 4, 1}, "++++c", 0},
        {"after the player has bought moves, no flask is due", {800, 4, 1}, "++++c++++cxx-----", 0},
        {"the bought moves are used up", {800, 4, 1}, "++++c++++cxx-----+++++", 1},
    };
    for (const Case& c : cases) {
        IngredientsManager supply({c.supply}, {RequiredItemVO(std::to_string(c.supply.type), 5)});
        supply.reset();
        int turn = 0;
        for (const char event : std::string_view(c.history)) {
            if (event == 'c') supply.addIngredientCreated(c.supply.type);
            if (event == 'x') supply.addIngredientCollected(c.supply.type);
            supply.updateTurn(turn += (event == '+') - (event == '-'));
        }
        EXPECT_EQ(supply.ingredientsToAddTotal(), c.due) << c.name;
    }
}

TEST(IngredientSupply, EntryCellForFlasksReceivesOnlyFlasks) {
    IngredientsManager supply({{8, 0, 1}, {801, 0, 1}, {905, 0, 1}}, {RequiredItemVO("8", 1)});
    supply.reset();
    EXPECT_EQ(supply.getCertainTypeOfIngredientToAdd(KeyCellType::DROP_FLASKS), 801);
    EXPECT_EQ(supply.getCertainTypeOfIngredientToAdd(KeyCellType::DROP_FLASKS), 0);
    EXPECT_EQ(supply.getCertainTypeOfIngredientToAdd(KeyCellType::DROP_PEPPERBOXES), 8);
    EXPECT_EQ(supply.getCertainTypeOfIngredientToAdd(KeyCellType::DROP_INGREDIENTS), 905);
    EXPECT_EQ(supply.getCertainTypeOfIngredientToAdd(KeyCellType::DROP_BOXES), 0);
}

TEST_F(Ingredients, NumberOfPepperboxesDoesNotExceedLevelTarget) {
    TestLevel testLevel(
        emptyMap,
        parseSettings(R"("type": "ingrid", "ingredients": {"8": {"min": 2}}, "questRequirements": {"8": 3, "c71": 1})"));
    std::set<BallPtr> seen;
    EXPECT_EQ(pieceCount(testLevel, BallType::PEPPERBOX), 2);
    for (int pull = 0; pull < 40; ++pull) { // each time, removes the lowest piece below a pepperbox, so that the pepperbox falls
        const auto cells = testLevel.field().getCellsWithBallsOfType(BallType::PEPPERBOX);
        EXPECT_LE(cells.size(), 2u);
        for (const BubbleCell* cell : cells) seen.insert(cell->ball());
        testLevel.removePieceAndRefill(cells.empty() ? 0 : cells[0]->x, 7);
        testLevel.runUntilReady();
        EXPECT_EQ(testLevel.collectedCount("8"), int(testLevel.loggedLines("event INGRIDIENT_FALL_COMPLETE").size()));
    }
    EXPECT_EQ(testLevel.collectedCount("8"), 3);
    EXPECT_EQ(seen.size(), 3u);
    EXPECT_EQ(pieceCount(testLevel, BallType::PEPPERBOX), 0);
}

TEST_F(Ingredients, LevelStartsWithMinimumNumberOfIngredients) {
    const std::string entries = rt::json::write(createGrid(replaceInRow(emptyMap, 0, 0, "1 1 1 1 1 1")));
    TestLevel testLevel(
        replaceInRow(emptyMap, 0, 0, "500 84 705"),
        parseSettings(R"("ingredients": {"8": {"min": 4}}, "questRequirements": {"8": 5}, "keyMap": )" + entries));
    EXPECT_TRUE(testLevel.pieceCodes().starts_with("500 84 705 8 8 8 ")) << testLevel.pieceCodes();
}

TEST_F(Ingredients, CollectedPepperboxIsCountedOnlyOnce) {
    for (const bool ownFlightFirst : {true, false}) {
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, 2, 3, "8"), parseSettings(R"("questRequirements": {"8": 3})"));
        auto& pepperbox = static_cast<IngredientBall&>(*testLevel.cell(2, 3).ball());
        pepperbox.isFallen = true;
        if (ownFlightFirst) pepperbox.finishFalling();
        testLevel.cell(2, 3).collectElement();
        pepperbox.finishFalling();
        testLevel.run(3);
        EXPECT_EQ(testLevel.collectedCount("8"), 1)
            << (ownFlightFirst ? "the pepperbox falls out first" : "the pepperbox is collected first");
        EXPECT_FALSE(testLevel.field().hasPendingWork());
    }
}

TEST_F(Ingredients, BoxBreaksAfterThreeHits) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 1, "904"), cargoSettings(904, R"("904": 2)"));
    const auto box = std::static_pointer_cast<BoxBall>(testLevel.cell(3, 1).ball());
    box->addCrack();
    for (const int state : {3, 4}) {
        EXPECT_FALSE(box->wasActivated());
        for (const int column : {2, 3, 4}) testLevel.field().addBall(column, 0, BallType::TOMATO);
        testLevel.field().lockField();
        testLevel.field().searchForMatches();
        EXPECT_EQ(box->currentState, state);
        testLevel.runUntilReady();
    }
    EXPECT_TRUE(box->isDisposed());
    EXPECT_EQ(testLevel.collectedCount("904"), 1);
}

TEST_F(Ingredients, FlaskOrBoxTransformsAsManyPiecesAsConfigured) {
    struct Case {
        int type;
        std::set<std::string> changes; // the possible changes of a piece, as they appear in the log
    };
    const std::string cherryBomb = "to -1_27", swamp = "to -1_-1 cell 71";
    const Case cases[] = {
        {800, {"to 4_-1"}}, {801, {cherryBomb, swamp}}, {902, {"to 2_-1"}},
        {907, {"to -1_4"}}, {908, {"to 4_-1"}},         {909, {cherryBomb, swamp, "to -1_-1 cell 81", "to -1_-1 cell 51"}},
    };
    for (const auto& [type, changes] : cases) {
        SCOPED_TRACE(type);
        TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 2, std::to_string(type)),
                            cargoSettings(type, R"("4": 500, "802": 5, "803": 5)"));
        const BallPtr piece = testLevel.cell(3, 2).ball();
        testLevel.field().lockField();
        testLevel.field().useBoosterOnBalls({piece});
        const int shivers = testLevel.collectedCount("802") + testLevel.collectedCount("803");
        EXPECT_EQ(shivers, BallType::isFlaskType(type) ? 1 : 0);
        while (testLevel.loggedLines("transform").empty() && testLevel.frame < 200) testLevel.run(1 / 60.0);
        EXPECT_EQ(piece->alpha(), 0);
        EXPECT_EQ(testLevel.loggedLines("transform").size(), 3u);
        for (const std::string& line : testLevel.loggedLines("transform"))
            EXPECT_TRUE(changes.contains(line.substr(line.find("to ")))) << line;
        testLevel.runUntilReady();
        EXPECT_EQ(testLevel.collectedCount("802") + testLevel.collectedCount("803"), shivers);
    }
}
