#include "LevelCheck.h"
#include "data/EmbeddedData.h"

#include <algorithm>

using levelcheck::checkLevels;
using rt::Value;

namespace {

std::string listed(const std::vector<levelcheck::Problem>& problems) {
    std::string text;
    for (const auto& problem : problems)
        text += "level " + std::to_string(problem.level) + ", " + problem.key + ": " + problem.text + "\n";
    return text;
}

Value parsed(const char* json) { return rt::json::parse(json).value(); }

} // namespace

TEST(LevelCheck, TheShippedLevelsHaveNoMistake) { EXPECT_EQ(listed(checkLevels(embeddedJson("levels.json"))), ""); }

TEST(LevelCheck, EveryPlantedMistakeIsNamedByItsKey) {
    // A plain field with one row of stone flowers and one of glass.
    const char* sound =
        R"({"type": "move", "moveLimit": 20, "scoreTargets": [100, 150, 200], "elementsChances": {"1": 1, "2": 1, "3": 1, "4": 1},
        "questRequirements": {"1": 20, "c20": 8, "c51": 8},
        "groundMap": [[1,1,1,1,1,1,1,1], [1,1,1,1,1,1,1,1], [31,31,31,31,31,31,31,31], [1,1,1,1,1,1,1,1],
                      [1,1,1,1,1,1,1,1], [1,1,1,1,1,1,1,1], [1,1,1,1,1,1,1,1], [1,1,1,1,1,1,1,1]],
        "cellMap": [[0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0],
                    [32,32,32,32,32,32,32,32], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0]],
        "crysMap": [[0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0],
                    [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0], [0,0,0,0,0,0,0,0]]})";
    const auto level = [sound](const std::function<void(Value&)>& change) {
        Value record = parsed(sound);
        change(record);
        return Value::record({{"1", record}});
    };
    const auto with = [](const char* key, const char* json) { return [=](Value& record) { record.set(key, parsed(json)); }; };
    const auto cell = [](const char* map, std::size_t row, std::size_t column, int code) {
        return [=](Value& record) { record[std::string_view(map)].items()[row].items()[column] = code; };
    };
    ASSERT_EQ(listed(checkLevels(level([](Value&) {}))), "");

    const struct {
        const char* key;
        std::function<void(Value&)> mistake;
    } cases[] = {
        {"type", with("type", "\"moves\"")},
        {"moveLimit", with("moveLimit", "0")},
        {"timeLimit", with("type", "\"time\"")},
        {"moveLimits", with("moveLimits", "5")},
        {"scoreTargets", with("scoreTargets", "[100, 90, 200]")},
        {"elementsChances", with("elementsChances", R"({"1": 1, "2": 1, "3": 0})")},
        {"elementsChances", with("elementsChances", R"({"1": 1, "2": 1, "3": 1, "7": 1})")},
        {"questRequirements", with("questRequirements", R"({"6": 1})")},           // no melon grows here
        {"questRequirements", with("questRequirements", R"({"c20": 9})")},         // one flower too few
        {"questRequirements", with("questRequirements", R"({"c99": 1, "1": 1})")}, // unknown cell
        {"questRequirements", with("questRequirements", "{}")},
        {"groundMap", cell("groundMap", 0, 0, 2)},                                    // unknown ground
        {"groundMap", [](Value& record) { record["groundMap"].items().pop_back(); }}, // seven rows
        {"groundMap", [](Value& record) { record["groundMap"].items()[7].items().pop_back(); }},
        {"groundMap",
         [&](Value& record) { // nothing enters but at a corner that is closed off
             record.set("keyMap", parsed("[[2,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],"
                                         "[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0]]"));
         }},
        {"cellMap", cell("cellMap", 1, 1, 34)},              // unknown overlay
        {"crysMap", cell("crysMap", 3, 3, 7)},               // unknown piece
        {"crysMap", cell("crysMap", 3, 7, 700)},             // a basket at the edge
        {"baskets", cell("crysMap", 6, 3, 700)},             // a basket that wants nothing
        {"baskets", with("baskets", R"({"36": {"1": 5}})")}, // wants, but no basket
        {"baskets",
         [&](Value& record) { // no potion is made of peppers and tomatoes
             cell("crysMap", 6, 3, 710)(record);
             record.set("baskets", parsed(R"({"36": {"1": 5, "4": 5, "charges": 1}})"));
         }},
        {"crysMap", cell("crysMap", 4, 3, 1)}, // under a stone flower
        {"crysMap",
         [&](Value& record) { // under a mushroom
             cell("cellMap", 1, 1, 62)(record);
             cell("crysMap", 1, 1, 1)(record);
         }},
        {"crysMap",
         [](Value& record) {
             for (const std::size_t i : {2, 3, 4}) record["crysMap"].items()[6].items()[i] = i == 3 ? 24 : 4;
         }},
        {"snails", with("snails", R"({"35": 2})")},
        {"snails", cell("crysMap", 3, 5, 500)}, // a snail without hit points
        {"spiders",
         [&](Value& record) { // looks nowhere
             cell("cellMap", 3, 5, 82)(record);
             record.set("spiders", parsed(R"({"35": [0, 2, 9]})"));
         }},
        {"suggestCord_step1", [](Value& record) { record.set("suggestCord_step1", record["crysMap"]); }}, // no text
        {"helper_elementsGUI", with("helper_elementsGUI", R"({"1": {"shovel": "shovel"}})")},
    };
    for (const auto& [key, mistake] : cases) {
        const auto problems = checkLevels(level(mistake));
        EXPECT_TRUE(std::ranges::any_of(problems, [&](const auto& problem) { return problem.key == key; })) << key << "\n"
                                                                                                            << listed(problems);
    }
}

class LevelStarts : public SteppedApp {};

TEST_F(LevelStarts, OpenWithAPossibleMoveOrAreNamed) {
    Value levels = embeddedJson("levels.json");
    EXPECT_EQ(listed(levelcheck::checkStarts(levels)), "");
    // Diagonals of six vegetables: no swap brings three together.
    Value record = levels["14"];
    record.set("cellMap", nullptr);
    record.set("crysMap", parsed("[[1,2,3,4,5,6,1,2],[2,3,4,5,6,1,2,3],[3,4,5,6,1,2,3,4],[4,5,6,1,2,3,4,5],"
                                 "[5,6,1,2,3,4,5,6],[6,1,2,3,4,5,6,1],[1,2,3,4,5,6,1,2],[2,3,4,5,6,1,2,3]]"));
    const auto problems = levelcheck::checkStarts(levels);
    ASSERT_EQ(problems.size(), 1u) << listed(problems);
    EXPECT_EQ(problems[0].level, 14);
}

TEST(LevelCheck, AFlowerBehindFlowersCountsAndOneInACageDoesNot) {
    Value levels = embeddedJson("levels.json");
    Value record = levels["14"];
    record.set("questRequirements", parsed(R"({"c20": 16})"));
    for (const std::size_t row : {3, 4})
        for (std::size_t column = 0; column < 8; ++column) record["cellMap"].items()[row].items()[column] = 31;
    EXPECT_EQ(listed(checkLevels(levels)), "");
    for (std::size_t column = 0; column < 8; ++column)
        record["cellMap"].items()[2].items()[column] = record["cellMap"].items()[5].items()[column] = 65;
    EXPECT_NE(listed(checkLevels(levels)), ""); // mushrooms never go
}
