#include "data/EmbeddedData.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "data/Game.h"
#include "data/Userlevels.h"

using namespace hollyfen;
using rt::Value;
using LevelTest = EmbeddedData;

namespace {

Value map(int code) {
    Value rows = Value::list();
    for (int row = 0; row < 8; ++row) rows.push(Value::list(Value::Items(8, code)));
    return rows;
}

} // namespace

TEST_F(LevelTest, AnUnknownNumberGetsItsOwnCopyOfLevelTwo) {
    Value missing = Game::getLevelById(99);
    missing.set("id", 99);
    EXPECT_EQ(missing["moveLimit"], Game::getLevelById(2)["moveLimit"]);
    EXPECT_FALSE(Game::getLevelById(2).has("id"));
    EXPECT_TRUE(Game::getLevelById(2).same(Game::getLevelById(2)));
}

TEST_F(LevelTest, BrokenEntriesAreReportedAndLeftOut) {
    Value ground = map(1), cells = map(0), pieces = map(0);
    ground.items()[2].items()[3] = 7;
    cells.items()[0].items()[0] = 82; // a spider
    cells.items()[0].items()[1] = 62; // a mushroom
    cells.items().pop_back();
    pieces.items()[0].items()[1] = pieces.items()[0].items()[2] = 4;
    pieces.items()[3].items()[5] = 500; // a snail
    pieces.items()[5].items()[7] = 700; // a basket that needs two columns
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
    EXPECT_EQ(level.questRequirements, (LevelData::Requirements{{"4", 9}}));
    EXPECT_EQ(level.groundMap[2][3], 0);
    EXPECT_EQ(level.elementsChances.size(), 2u);
    EXPECT_EQ(level.snails.size(), 1u);
    EXPECT_EQ(level.spiders.size(), 1u);
    EXPECT_EQ((*level.crysMap)[0], (std::vector<int>{0, 0, 4, 0, 0, 0, 0, 0}));
    EXPECT_FALSE(level.keyMap);
    EXPECT_EQ(level.cherryBombTime, 99);
}

TEST_F(LevelTest, ANewAttemptStartsItsCounters) {
    Value record = Game::getLevelById(1).copy();
    record.set("type", "time");
    record.set("timeLimit", 60);
    Game::score = 500;
    Game game(Value::record({{"level", record}, {"amulets", Value::record({{"9", 1}})}}));
    EXPECT_EQ(Game::score, 0);
    EXPECT_TRUE(game.hasAmulet(9));
    EXPECT_EQ(game.empty_row, -1); // one empty row below, one empty column to the right
    EXPECT_EQ(game.empty_col, -1);

    int updates = 0;
    rt::Owner listener;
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

TEST_F(LevelTest, StarsOfPassedLevelsAreKnownAtTheFirstLook) {
    Userlevels::setLevels(
        Value::list({Value::record({{"level_id", "1"}, {"score", 131}}), Value::record({{"level_id", 3}, {"score", 999}})}));
    Game::getLevelById(1);
    ASSERT_EQ(Userlevels::stars_list.size(), 121u);
    EXPECT_EQ(Userlevels::stars_list[1], 2);
    EXPECT_EQ(Userlevels::stars_list[2], 0);
    EXPECT_EQ(Userlevels::stars_list[3], 3);
}
