#include "LevelCheck.h"

#include "Reach.h"

#include <algorithm>
#include <climits>
#include <fmt/format.h>
#include <map>
#include <set>

namespace levelcheck {

namespace {

using hollyfen::LevelData;

constexpr int unlimited = INT_MAX;
constexpr std::string_view knownKeys[] = {"id",
                                          "type",
                                          "moveLimit",
                                          "timeLimit",
                                          "scoreTargets",
                                          "elementsChances",
                                          "questRequirements",
                                          "groundMap",
                                          "cellMap",
                                          "keyMap",
                                          "crysMap",
                                          "sandWorm",
                                          "baskets",
                                          "pizza",
                                          "spiders",
                                          "snails",
                                          "ingredients",
                                          "spawnConfig",
                                          "cherryBombs",
                                          "cherryBombsMax",
                                          "cherryBombTime",
                                          "throwSnowPeriod",
                                          "throwSnowBalls",
                                          "tobrel",
                                          "helper_elementsGUI",
                                          "helper_cat"};
constexpr std::string_view guideNames[] = {"panel_moves", "vegetable_bg", "vegetable_first", "vegetable_two",
                                           "pick",        "locust",       "cat_chubby",      "plus1bonus"};

bool isVegetable(int code) { return code >= 1 && code <= 6; }
// The vegetable a piece matches as: plain, with a power, a cherry bomb or a bug on it.
int vegetableOf(int code) {
    for (const int group : {0, 20, 40, 60, 80, 90})
        if (isVegetable(code - group)) return code - group;
    return 0;
}
constexpr int cauldron = 710, pizza = 720;
bool isStorage(int code) { return code == 700 || code == 705 || code == cauldron || code == pizza; }
// A potion is brewed from two vegetables that go together.
bool isRecipe(const rt::Value& needs) {
    const auto asks = [&needs](const char* one, const char* other) { return needs.has(one) && needs.has(other); };
    return needs.size() == 3 && needs.has("charges") && (asks("2", "4") || asks("1", "5") || asks("3", "6"));
}

class LevelCheck {
public:
    LevelCheck(int number, const rt::Value& record, std::vector<Problem>& problems)
        : record_(record), report_([&problems, number](const std::string& key, const std::string& text) {
              problems.push_back({number, key, text});
          }),
          level_(LevelData::read(record, report_)), reach_(level_) {}

    void run() const {
        checkKeys();
        checkLimits();
        checkPieces();
        checkFilling();
        checkTargets();
        checkStorages();
        checkLife();
        checkGuidedSteps();
    }

private:
    int preset(int row, int column) const {
        return level_.crysMap ? (*level_.crysMap)[std::size_t(row)][std::size_t(column)] : 0;
    }

    template <class Test>
    int presets(Test test) const {
        int count = 0;
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) count += preset(row, column) != 0 && test(preset(row, column));
        return count;
    }
    template <class Test>
    bool grows(Test test) const { // whether the refill can bring such a piece
        return std::ranges::any_of(level_.elementsChances, [&](const LevelData::Chance& chance) {
            const bool held = isVegetable(chance.code - 80) && level_.cherryBombsMax == 0;
            return chance.weight > 0 && !held && test(chance.code);
        });
    }

    void checkKeys() const {
        for (const auto& [key, value] : record_.members())
            if (std::ranges::find(knownKeys, key) == std::end(knownKeys) && !key.starts_with("suggestCord_step") &&
                !key.starts_with("helper_step"))
                report_(key, "the game knows no such key");
    }

    void checkLimits() const {
        if (level_.type == "time" ? level_.timeLimit == 0 : level_.maxMoves == 0)
            report_(level_.type == "time" ? "timeLimit" : "moveLimit", "the level ends before it begins");
        if (level_.scoreTargets[0] == level_.scoreTargets[1] || level_.scoreTargets[1] == level_.scoreTargets[2])
            report_("scoreTargets", "two stars have the same score");
    }

    void checkPieces() const {
        std::set<int> kinds;
        for (const LevelData::Chance& chance : level_.elementsChances)
            if (chance.weight > 0 && isVegetable(chance.code)) kinds.insert(chance.code);
        if (kinds.size() < 3) report_("elementsChances", "fewer than three vegetables leave no way to fill the field");
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                if (isReadyLine(row, column, 0, 1) || isReadyLine(row, column, 1, 0))
                    report_("crysMap", fmt::format("row {}, column {}: a line is ready before the first move", row, column));
            }
    }

    bool isReadyLine(int row, int column, int down, int right) const {
        const int kind = vegetableOf(preset(row, column));
        if (!kind || row + 2 * down >= size || column + 2 * right >= size) return false;
        return kind == vegetableOf(preset(row + down, column + right)) &&
               kind == vegetableOf(preset(row + 2 * down, column + 2 * right));
    }

    void checkFilling() const {
        bool any = false;
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                any |= reach_.isCell(row, column);
                if (reach_.isCell(row, column) && !reach_.staysBlocked(row, column) &&
                    !reach_.fillable()[std::size_t(row)][std::size_t(column)])
                    report_("groundMap", fmt::format("row {}, column {}: no new piece ever gets here", row, column));
            }
        if (!any) report_("groundMap", "the level has no cell");
    }

    void checkTargets() const {
        if (level_.questRequirements.empty()) report_("questRequirements", "there is nothing to reach");
        for (const auto& [key, needed] : level_.questRequirements) {
            const int there = key[0] == 'c' ? cellSupply(std::stoi(key.substr(1))) : pieceSupply(std::stoi(key));
            if (there < needed)
                report_("questRequirements", fmt::format("\"{}\": {} are asked for, {} can be had", key, needed, there));
        }
        for (const auto& [code, supply] : level_.ingredients.members())
            if (std::ranges::find(level_.questRequirements, code, &std::pair<std::string, int>::first) ==
                level_.questRequirements.end())
                report_("ingredients", fmt::format("\"{}\" is supplied but no target", code));
    }

    int cellSupply(int kind) const {
        const auto between = [](int low, int high) { return [=](int code) { return code >= low && code <= high; }; };
        const auto has = [this](int code) {
            return std::ranges::any_of(level_.cellMap,
                                       [=](const auto& row) { return std::ranges::find(row, code) != row.end(); });
        };
        switch (kind) {
        case 19: return reach_.clearable(between(35, 38));
        case 20: return reach_.clearable(between(31, 33));
        case 21: return reach_.clearable(between(101, 103));
        case 51: return reach_.matchable([](int ground) { return ground > 1 && ground != 41; });
        case 71: return has(72) ? unlimited : reach_.clearable(between(71, 71));
        case 81: return has(82) ? unlimited : reach_.clearable(between(81, 81));
        default: return 0;
        }
    }

    // How many of a piece can be counted. Bugs all count as 91; cherry bombs count as their vegetable, so never for themselves.
    int pieceSupply(int code) const {
        const auto same = [code](int piece) { return piece == code; };
        const auto supplied = [this](int kind) {
            return level_.ingredients.has(std::to_string(kind)) || grows([=](int piece) { return piece == kind; });
        };
        if (isVegetable(code)) {
            const auto counts = [code](int piece) { return vegetableOf(piece) == code && piece < 90; };
            return grows(counts) ? unlimited : presets(counts);
        }
        if (code < 80 && vegetableOf(code))
            return grows([=](int piece) { return piece == vegetableOf(code); }) ? unlimited : presets(same);
        const auto isBug = [](int piece) { return piece > 90 && piece < 97; };
        switch (code) {
        case 91: return level_.spawnConfig.exists() || grows(isBug) ? unlimited : presets(isBug);
        case 10:
        case 603: { // three caterpillars make a chrysalis, three of those a butterfly
            const auto stage = [this](int worm) { return presets([=](int piece) { return piece == worm; }); };
            return supplied(601) ? unlimited : stage(603) + (stage(602) + stage(601) / 3) / 3;
        }
        case 501: return presets([](int piece) { return piece == 500; }) ? unlimited : presets(same);
        case 802:
        case 803: return supplied(code - 2) ? unlimited : presets([code](int piece) { return piece == code - 2; });
        case 8:
        case 500:
        case 700:
        case 705:
        case 710:
        case 720: return supplied(code) ? unlimited : presets(same);
        default: return code >= 800 ? (supplied(code) ? unlimited : presets(same)) : 0;
        }
    }

    void checkStorages() const {
        std::map<std::string, const char*> described;
        for (const auto& [place, needs] : level_.baskets.members()) described[place] = "baskets";
        for (const auto& [place, needs] : level_.pizza.members()) described[place] = "pizza";
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                const int code = preset(row, column);
                const std::string place = fmt::format("{}{}", column, row);
                if (!isStorage(code)) {
                    if (described.contains(place)) report_(described[place], fmt::format("\"{}\": no storage lies there", place));
                    continue;
                }
                const char* key = code == pizza ? "pizza" : "baskets";
                if (!described.contains(place) || described[place] != std::string_view(key))
                    report_(key, fmt::format("\"{}\" is missing", place));
                else if (code == cauldron && !isRecipe(level_.baskets[std::string_view(place)]))
                    report_(key, fmt::format("\"{}\": a cauldron needs charges and the two vegetables of a potion", place));
            }
    }

    // Snails without hit points stand for ever; a countdown needs its cherry bomb.
    void checkLife() const {
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                const std::string place = fmt::format("{}{}", row, column);
                if (preset(row, column) == 500 && !level_.snails.has(place))
                    report_("snails", fmt::format("\"{}\" is missing", place));
                if (level_.cherryBombs.has(place) && !isVegetable(preset(row, column) - 80))
                    report_("cherryBombs", fmt::format("\"{}\": nothing of that kind is there", place));
            }
    }

    void checkGuidedSteps() const {
        for (std::size_t step = 0; step < LevelData::TUTORIAL_STEPS; ++step) {
            const std::string key = fmt::format("suggestCord_step{}", step + 1);
            if (level_.suggestCord_step[step] && !level_.helper_step_text[step]) report_(key, "has no text");
            if (step > 0 && level_.suggestCord_step[step] && !level_.suggestCord_step[step - 1])
                report_(key, "the step before it is missing");
        }
        if (level_.suggestCord_step[0] && !canBeFollowed(*level_.suggestCord_step[0]))
            report_("suggestCord_step1", "the marked pieces make no line");
        for (const auto& [step, names] : level_.helper_elementsGUI.members())
            for (const auto& [key, name] : names.members())
                if (std::ranges::find(guideNames, name.text()) == std::end(guideNames))
                    report_("helper_elementsGUI", fmt::format("no \"{}\" exists", name.text()));
    }

    // A step that hints at pieces (codes 3 and 4) must let the player swap two of the movable ones (2 and 4) into a line.
    bool canBeFollowed(const LevelData::TileMap& step) const {
        const auto code = [&step](int row, int column) {
            return row < size && column < size ? step[std::size_t(row)][std::size_t(column)] : 0;
        };
        const auto movable = [&code](int row, int column) { return code(row, column) == 2 || code(row, column) == 4; };
        bool hints = false;
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                hints |= code(row, column) >= 3;
                for (const auto& [down, right] : {std::pair{0, 1}, {1, 0}})
                    if (movable(row, column) && movable(row + down, column + right) &&
                        makesLine(row, column, row + down, column + right))
                        return true;
            }
        return !hints;
    }

    bool makesLine(int row, int column, int otherRow, int otherColumn) const {
        const auto kind = [&](int r, int c) {
            if (r == row && c == column) return vegetableOf(preset(otherRow, otherColumn));
            if (r == otherRow && c == otherColumn) return vegetableOf(preset(row, column));
            return vegetableOf(preset(r, c));
        };
        for (int r = 0; r < size; ++r)
            for (int c = 0; c < size; ++c) {
                if (!kind(r, c)) continue;
                if (c + 2 < size && kind(r, c) == kind(r, c + 1) && kind(r, c) == kind(r, c + 2)) return true;
                if (r + 2 < size && kind(r, c) == kind(r + 1, c) && kind(r, c) == kind(r + 2, c)) return true;
            }
        return false;
    }

    const rt::Value& record_;
    LevelData::Report report_;
    LevelData level_;
    Reach reach_;
};

} // namespace

std::vector<Problem> checkLevels(const rt::Value& levels) {
    std::vector<Problem> problems;
    const int count = int(levels.members().size());
    for (int number = 1; number <= count; ++number) {
        const rt::Value record = levels[std::string_view(std::to_string(number))];
        if (!record.isRecord()) {
            problems.push_back({number, "id", "the level is missing"});
            continue;
        }
        LevelCheck(number, record, problems).run();
        for (int other = 1; other < number; ++other) {
            const rt::Value earlier = levels[std::string_view(std::to_string(other))];
            if (earlier["groundMap"] == record["groundMap"] && earlier["questRequirements"] == record["questRequirements"])
                problems.push_back({number, "groundMap", fmt::format("shape and targets are those of level {}", other)});
        }
    }
    return problems;
}

} // namespace levelcheck
