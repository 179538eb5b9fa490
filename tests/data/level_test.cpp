#include "data/EmbeddedData.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "data/Userlevels.h"
#include "level/Game.h"

using namespace hollyfen;
using rt::Value;
using LevelTest = EmbeddedData;

namespace {

Value createGrid(int code) {
    Value rows = Value::list();
    for (int row = 0; row < 8; ++row) rows.push(Value::list(Value::Items(8, code)));
    return rows;
}

} // namespace

TEST_F(LevelTest, UnknownLevelNumberFallsBackToLevelTwo) {
    Value missing = Game::getLevelById(999);
    missing.set("id", 99);
    EXPECT_EQ(missing["moveLimit"], Game::getLevelById(2)["moveLimit"]);
    EXPECT_FALSE(Game::getLevelById(2).has("id"));
    EXPECT_TRUE(Game::getLevelById(2).isSameObject(Game::getLevelById(2)));
}

TEST_F(LevelTest, InvalidLevelDataIsLoggedAndSkipped) {
    Value ground = createGrid(1), cells = createGrid(0), pieces = createGrid(0);
    ground.items()[2].items()[3] = 7;
    cells.items()[0].items()[0] = 82; // a spider
    cells.items()[0].items()[1] = 62; // a mushroom
    cells.items().pop_back();
    pieces.items()[0].items()[1] = pieces.items()[0].items()[2] = 4;
    pieces.items()[3].items()[5] = 500; // a snail
    pieces.items()[5].items()[7] = 700; // a basket in the last column, although it needs two columns
    const Value record = Value::record({{"id", 4},
                                        {"type", "move"},
                                        {"moveLimit", "many"},
                                        {"scoreTargets", Value::list({100, 150, 200})},
                                        {"questRequirements", Value::record({{"4", 9}, {"c99", 3}, {"6", -1}})},
                                        {"elementsChances", Value::record({{"1", 1}, {"8", 0.5}, {"x", 1}})},
                                        {"groundMap", ground},
                                        {"cellMap", cells},
                                        {"crysMap", pieces},
                                        {"spiders", Value::record({{"00", Value::list({1, 2, 315})}})},
                                        {"snails", Value::record({{"99", 2}, {"35", 2}, {"53", 2}})}});
    std::vector<std::string> reported;
    const LevelData level =
        LevelData::read(record, [&reported](const std::string& key, const std::string&) { reported.push_back(key); });
    EXPECT_EQ(reported, (std::vector<std::string>{"moveLimit", "elementsChances", "questRequirements", "questRequirements",
                                                  "groundMap", "cellMap", "crysMap", "crysMap", "snails", "snails"}));
    EXPECT_EQ(level.questRequirements.size(), 1u);
    EXPECT_EQ(level.requiredCount(4), 9);
    EXPECT_EQ(level.groundMap[2][3], 0);
    EXPECT_EQ(level.elementsChances.size(), 2u);
    ASSERT_EQ(level.snails.size(), 1u);
    EXPECT_EQ(level.snails[0].cell, (BubblePosition{5, 3}));
    EXPECT_EQ(level.spiders.size(), 1u);
    EXPECT_EQ((*level.crysMap)[0], (std::vector<int>{0, 0, 4, 0, 0, 0, 0, 0}));
    EXPECT_FALSE(level.keyMap);
    EXPECT_EQ(level.cherryBombTime, 99);
}

TEST_F(LevelTest, BasketPositionListsColumnBeforeRow) {
    Value cells = createGrid(0), pieces = createGrid(0);
    cells.items()[2].items()[0] = 82;
    pieces.items()[3].items()[1] = 710;
    pieces.items()[2].items()[5] = 84;
    Value record = rt::json::parse(R"({"baskets": {"13": {"4": 3, "charges": 2, "2": 5}, "31": {"1": 1}},
        "spiders": {"20": [1, 0, 90], "02": [1, 2, 90]}, "cherryBombs": {"25": 7, "52": 2}})")
                       .value();
    for (const auto& [key, value] : {std::pair{"groundMap", createGrid(1)}, {"cellMap", cells}, {"crysMap", pieces}})
        record.set(key, value);
    const LevelData level = LevelData::read(record, [](const std::string&, const std::string&) {});
    ASSERT_EQ(level.baskets.size() + level.spiders.size() + level.cherryBombs.size(), 3u);
    const LevelData::PieceStorage* const cauldron = level.pieceStorageAt({1, 3});
    ASSERT_TRUE(cauldron);
    EXPECT_EQ(cauldron->potionCount, 2);
    ASSERT_EQ(cauldron->needs.size(), 2u);
    EXPECT_EQ(cauldron->needs[1].count, 5);
    EXPECT_EQ(level.spiders.at(0).cell, (BubblePosition{0, 2}));
    EXPECT_EQ(level.cherryBombs.at(0).countdown, 7);
}

TEST_F(LevelTest, InvalidNumbersInLevelDataAreReplacedByDefaults) {
    for (const char* chances : {R"({"8": 1})", R"({"8": 1, "4": 0, "81": 5})", R"({"901": 1, "4": 1e-9})"}) {
        Value record = Game::getLevelById(1).copy();
        record.set("elementsChances", rt::json::parse(chances).value());
        record.set("id", -1e300);
        record.set("moveLimit", 1e300);
        std::vector<std::string> reported;
        const LevelData level =
            LevelData::read(record, [&](const std::string& key, const std::string&) { reported.push_back(key); });
        EXPECT_EQ(reported, (std::vector<std::string>{"id", "moveLimit", "elementsChances"}))
            << "with these chances: " << chances;
        EXPECT_EQ(level.elementsChances.size(), 6u);
        EXPECT_EQ(level.level + level.maxMoves, 0);
    }
}

TEST_F(LevelTest, TimeLeftNeverExceedsTheTimeLimit) {
    Value record = Game::getLevelById(1).copy();
    record.set("type", "time");
    record.set("timeLimit", 60);
    Game game(Value::record({{"level", record}, {"amulets", Value::record({{"9", 1}})}}));
    EXPECT_TRUE(game.hasAmulet(9));
    // The field has one empty row at the bottom and one empty column on the right. On these two sides, the game counts empty
    // lines as negative.
    EXPECT_EQ(game.empty_row, -1);
    EXPECT_EQ(game.empty_col, -1);

    int updates = 0;
    rt::CallbackOwner listener;
    Display::GLOBAL_DISPATCHER().on(GuiEvent::UPDATE_TIME, &listener, [&updates] { ++updates; });
    game.setTimeLeft(70);
    game.setTimeLeft(60);
    EXPECT_EQ(game.timeLeft(), 60);
    EXPECT_EQ(updates, 1);
    game.setTimeLeft(20);
    game.setAdditionalTime(15);
    EXPECT_EQ(game.timeLeft(), 75);

    EXPECT_EQ(game.getLvlCompletePercentForStat(), 0);
    game.updateElement(4, 10, 15);
    game.updateElement(6, 20, 5);
    EXPECT_EQ(game.getLvlCompletePercentForStat(), 50);
}

TEST_F(LevelTest, StarsDependOnTheBestScore) {
    Userlevels::setLevels(
        Value::list({Value::record({{"level_id", "1"}, {"score", 120}}), Value::record({{"level_id", 3}, {"score", 999}})}));
    EXPECT_EQ(Userlevels::starsOfLevel(1), 2);
    EXPECT_EQ(Userlevels::starsOfLevel(2), 0);
    EXPECT_EQ(Userlevels::starsOfLevel(3), 3);
}
