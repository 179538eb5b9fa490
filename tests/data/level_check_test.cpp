#include "LevelCheck.h"
#include "data/EmbeddedData.h"

#include <algorithm>

using levelcheck::checkLevels;
using rt::Value;

namespace {

std::string problemsText(const std::vector<levelcheck::Problem>& problems) {
    std::string text;
    for (const auto& problem : problems)
        text += "level " + std::to_string(problem.level) + ", " + problem.key + ": " + problem.text + "\n";
    return text;
}

Value parseJson(const char* json) { return rt::json::parse(json).value(); }

} // namespace

TEST(LevelCheck, ShippedLevelsHaveNoErrors) { EXPECT_EQ(problemsText(checkLevels(embeddedJson("levels.json"))), ""); }

TEST(LevelCheck, EachMistakeIsReportedWithItsJsonKey) {
    // A valid level with a simple field: one row contains glass, and another row contains stone flowers.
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
        Value record = parseJson(sound);
        change(record);
        return Value::record({{"31", record}});
    };
    const auto with = [](const char* key, const char* json) { return [=](Value& record) { record.set(key, parseJson(json)); }; };
    const auto cell = [](const char* map, std::size_t row, std::size_t column, int code) {
        return [=](Value& record) { record[std::string_view(map)].items()[row].items()[column] = code; };
    };
    using Change = std::function<void(Value&)>;
    const auto both = [](Change first, Change second) { return [=](Value& record) { first(record), second(record); }; };
    const auto keyAt = [&](std::size_t row, std::size_t column, int code) {
        return both([sound](Value& record) { record.set("keyMap", parseJson(sound)["crysMap"]); },
                    cell("keyMap", row, column, code));
    };
    const Change pepperboxes = both(with("questRequirements", R"({"8": 2})"), with("ingredients", R"({"8": {"min": 1}})"));
    const Change rowOfBaskets = [&](Value& record) {
        for (const std::size_t column : {0, 2, 4, 6}) cell("crysMap", 5, column, 700)(record);
        record.set("baskets", parseJson(R"({"05": {"1": 5}, "25": {"2": 5}, "45": {"3": 5}, "65": {"4": 5}})"));
    };
    for (const Change& harmless : std::initializer_list<Change>{
             [](Value&) {}, pepperboxes, rowOfBaskets, with("ingredients", R"({"904": {"period": 3, "cargo": 4}})"),
             both(with("questRequirements", R"({"802": 2})"), with("ingredients", R"({"800": {"min": 1, "cargo": 3}})")),
             both(cell("cellMap", 3, 5, 82), with("spiders", R"({"35": [0, 0, 90]})"))})
        ASSERT_EQ(problemsText(checkLevels(level(harmless))), "");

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
        {"questRequirements", with("questRequirements", R"({"6": 1})")},           // the level has no melons
        {"questRequirements", with("questRequirements", R"({"c20": 9})")},         // the level has only eight flowers
        {"questRequirements", with("questRequirements", R"({"c99": 1, "1": 1})")}, // unknown target
        {"questRequirements", with("questRequirements", "{}")},
        {"questRequirements", with("questRequirements", R"({"1": 360})")}, // too many peppers for 20 moves
        {"questRequirements",
         both(both(with("type", "\"time\""), with("timeLimit", "90")), with("questRequirements", R"({"1": 360})"))},
        {"groundMap", cell("groundMap", 0, 0, 2)},                                    // unknown ground
        {"groundMap", [](Value& record) { record["groundMap"].items().pop_back(); }}, // only seven rows
        {"groundMap", [](Value& record) { record["groundMap"].items()[7].items().pop_back(); }},
        {"groundMap",
         [&](Value& record) { // new pieces enter the field through a single cell and cannot reach all other cells
             record.set("keyMap", parseJson("[[2,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],"
                                            "[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0],[0,0,0,0,0,0,0,0]]"));
         }},
        {"cellMap", cell("cellMap", 1, 1, 34)},              // unknown overlay
        {"crysMap", cell("crysMap", 3, 3, 7)},               // unknown piece
        {"crysMap", cell("crysMap", 3, 7, 700)},             // no room for a basket at the edge
        {"baskets", cell("crysMap", 6, 3, 700)},             // the list of pieces that this basket collects is missing
        {"baskets", with("baskets", R"({"36": {"1": 5}})")}, // there is no basket in this cell
        {"baskets",
         [&](Value& record) { // a cauldron cannot make a potion from peppers and tomatoes
             cell("crysMap", 6, 3, 710)(record);
             record.set("baskets", parseJson(R"({"36": {"1": 5, "4": 5, "charges": 1}})"));
         }},
        {"crysMap", cell("crysMap", 4, 3, 1)}, // a piece under a stone flower
        {"crysMap",
         [&](Value& record) { // a piece under a mushroom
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
         [&](Value& record) { // a spider with an invalid direction
             cell("cellMap", 3, 5, 82)(record);
             record.set("spiders", parseJson(R"({"35": [0, 2, 9]})"));
         }},
        {"suggestCord_step1",
         [](Value& record) { record.set("suggestCord_step1", record["crysMap"]); }}, // a lesson without a text
        {"questRequirements", with("questRequirements", R"({"1": 1, "2": 1, "3": 1, "4": 1, "c20": 1})")},
        // Boxes cannot be a target, because there is no icon for them.
        {"questRequirements", both(cell("crysMap", 0, 0, 904), with("questRequirements", R"({"904": 1})"))},
        // Butterflies have the code 603 in `crysMap`, but the code 10 as a target.
        {"questRequirements", both(cell("crysMap", 0, 0, 603), with("questRequirements", R"({"603": 1})"))},
        {"questRequirements", with("type", "\"boss\"")}, // in a level with a boss, flowers cannot be a target
        {"questRequirements", both(pepperboxes, with("ingredients", R"({"8": {"min": 0}})"))},
        {"keyMap", both(pepperboxes, keyAt(0, 0, 5))}, // `keyMap` lets only flasks into the field, no pepperboxes
        {"keyMap", both(pepperboxes, both(keyAt(7, 0, 3), cell("cellMap", 7, 0, 65)))}, // a mushroom blocks the pepperboxes' exit
        {"ingredients", both(pepperboxes, with("ingredients", R"({"8": {"min": 1, "perod": 3}})"))},
        {"ingredients", cell("crysMap", 0, 0, 800)}, // the setting "cargo" of the flask is missing
        {"spawnConfig", with("spawnConfig", R"({"91": {"min": 1}})")},
        {"spawnConfig", both(keyAt(7, 0, 7), with("spawnConfig", R"({"91": {"mn": 1}})"))},
        {"spiders", cell("cellMap", 3, 5, 82)},
        {"baskets", both(cell("crysMap", 6, 3, 700), with("baskets", R"({"36": {"6": 5}})"))},
        {"baskets", both(cell("crysMap", 6, 3, 700), with("baskets", R"({"36": {"1": 5, "2": 5, "3": 5, "4": 5}})"))},
        {"cherryBombsMax", with("elementsChances", R"({"1": 1, "2": 1, "3": 1, "4": 1, "81": 0.1})")},
        {"elementsChances", with("elementsChances", R"({"1": 9, "2": 1, "3": 1, "4": 1})")},
        {"helper_elementsGUI", with("helper_elementsGUI", R"({"1": {"shovel": "shovel"}})")},
    };
    for (const auto& [key, mistake] : cases) {
        const auto problems = checkLevels(level(mistake));
        EXPECT_TRUE(std::ranges::any_of(problems, [&](const auto& problem) { return problem.key == key; }))
            << "a mistake in \"" << key << "\" must be reported. Reported problems:\n"
            << problemsText(problems);
    }
}

class LevelStartCheck : public SteppedApp {};

TEST_F(LevelStartCheck, ShippedLevelsStartWithAValidField) {
    EXPECT_EQ(problemsText(levelcheck::checkLevelStarts(embeddedJson("levels.json"), 2)), "");
}

TEST_F(LevelStartCheck, LevelWithoutPossibleFirstMoveIsReported) {
    const auto problemsOf = [](const char* key, const char* json) {
        Value record = embeddedJson("levels.json")["2"];
        record.set(key, parseJson(json));
        return problemsText(levelcheck::checkLevelStarts(Value::record({{"2", record}}), 2));
    };
    // In this field, each diagonal contains only one kind of vegetable. No swap can bring three equal vegetables into a line.
    EXPECT_EQ(problemsOf("crysMap", "[[1,2,3,4,5,6,1,2],[2,3,4,5,6,1,2,3],[3,4,5,6,1,2,3,4],[4,5,6,1,2,3,4,5],"
                                    "[5,6,1,2,3,4,5,6],[6,1,2,3,4,5,6,1],[1,2,3,4,5,6,1,2],[2,3,4,5,6,1,2,3]]"),
              "level 2, crysMap: no start with a possible move was found, seed 1\n");
    EXPECT_EQ(problemsOf("suggestCord_step2", "[[],[],[],[],[],[],[],[0,0,0,2,2,0,0,0]]"),
              "level 2, suggestCord_step2: no line can be made with the marked pieces, seed 2\n");
}

TEST(LevelCheck, UnreachableFlowersAreReported) {
    const auto problemsWith = [](int aroundThem) {
        Value record = parseJson(R"({"type": "move", "moveLimit": 20, "scoreTargets": [100, 150, 200],
            "elementsChances": {"1": 1, "2": 1, "3": 1, "4": 1}, "questRequirements": {"c20": 16}, "groundMap": [], "cellMap": []})");
        for (const int overlay : {0, 0, aroundThem, 31, 31, aroundThem, 0, 0}) {
            record["groundMap"].push(Value::list({1, 1, 1, 1, 1, 1, 1, 1}));
            record["cellMap"].push(Value::list({overlay, overlay, overlay, overlay, overlay, overlay, overlay, overlay}));
        }
        return problemsText(checkLevels(Value::record({{"1", record}})));
    };
    EXPECT_EQ(problemsWith(0), "");
    EXPECT_NE(problemsWith(65), ""); // the player cannot remove the mushrooms around the flowers
}
