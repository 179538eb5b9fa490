#include "LevelCheck.h"

#include "Reach.h"
#include "data/CellType.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

namespace levelcheck {

namespace {

using namespace hollyfen;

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

bool isVegetable(int code) { return BallType::isBaseType(code); }
int vegetableOf(int code) { return PieceCode::find(code) ? PieceCode::find(code)->vegetable : 0; }
int targetOf(int code) { return PieceCode::find(code) ? PieceCode::find(code)->target : 0; }

// A potion is brewed from two vegetables that go together.
bool isRecipe(const LevelData::Storage& cauldron) {
    const auto asks = [&](int type) { return std::ranges::count(cauldron.needs, type, &LevelData::Storage::Need::type) > 0; };
    return cauldron.needs.size() == 2 && cauldron.charges > 0 &&
           ((asks(BallType::WATERMELON) && asks(BallType::TOMATO)) || (asks(BallType::PEPPER) && asks(BallType::AUBERGINE)) ||
            (asks(BallType::PUMPKIN) && asks(BallType::MELON)));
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
        checkDescriptions();
        checkGuidedSteps();
    }

private:
    int preset(int row, int column) const { return level_.preset({std::uint32_t(column), std::uint32_t(row)}); }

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
            const bool held = BallType::isCherryBombType(chance.code) && level_.cherryBombsMax == 0;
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
        for (const RequiredItemVO& item : level_.questRequirements) {
            const int there = item.cellType ? reach_.clearable(item.cellType) : pieceSupply(item.primeType);
            if (there < item.target)
                report_("questRequirements",
                        fmt::format("\"{}\": {} are asked for, {} can be had", item.key, item.target, there));
            if (!item.icon()) report_("questRequirements", fmt::format("\"{}\" has no icon", item.key));
        }
        if (isSupplied(BallType::PEPPERBOX) && !level_.required(BallType::PEPPERBOX))
            report_("ingredients", "pepperboxes come only as long as a target asks for them");
    }

    bool isSupplied(int code) const { return std::ranges::count(level_.ingredients, code, &LevelData::Supply::type) > 0; }

    // How many of a piece can be counted.
    int pieceSupply(int code) const {
        const auto is = [](int wanted) { return [wanted](int piece) { return piece == wanted; }; };
        const auto supplyOf = [this](auto test) { return grows(test) ? unlimited : presets(test); };
        if (BallPrimeType::isFromSuperGroup(code)) return grows(is(vegetableOf(code))) ? unlimited : presets(is(code));
        switch (code) {
        case BallType::WORM: { // three worms make a chrysalis, three of those a butterfly
            constexpr int worm = BallSubtype::WORM_TRANFORM_1, chrysalis = BallSubtype::WORM_TRANFORM_2;
            const int butterflies = presets([](int piece) { return targetOf(piece) == BallType::WORM; });
            return grows(is(worm)) ? unlimited : butterflies + (presets(is(chrysalis)) + presets(is(worm)) / 3) / 3;
        }
        case BallType::SHIVERS_GREEN: return pieceSupply(BallType::FLASK_GREEN);
        case BallType::SHIVERS_RED: return pieceSupply(BallType::FLASK_RED);
        default: break;
        }
        const bool neverEnds = isSupplied(code) || (code == BallType::BUG_PEPPER && level_.spawnConfig) ||
                               (code == BallType::GOO && presets(is(BallType::SNAIL)) > 0);
        return neverEnds ? unlimited : supplyOf([code](int piece) { return targetOf(piece) == code; });
    }

    // Storages that want nothing leave at once; snails without hit points and spiders without a direction do nothing.
    void checkDescriptions() const {
        for (std::uint32_t row = 0; row < size; ++row)
            for (std::uint32_t column = 0; column < size; ++column) {
                const BubblePosition at{column, row};
                if (PieceCode::is(level_.preset(at), PieceCode::STORAGE)) checkStorage(at);
                if (level_.preset(at) == BallType::SNAIL && !std::ranges::count(level_.snails, at, &LevelData::Snail::at))
                    report_("snails", fmt::format("\"{}{}\" is missing", row, column));
                if (level_.cellMap[row][column] == CellType::SPIDER &&
                    !std::ranges::count(level_.spiders, at, &LevelData::Spider::at))
                    report_("spiders", fmt::format("\"{}{}\" is missing", row, column));
            }
    }

    void checkStorage(BubblePosition at) const {
        const char* const key = level_.preset(at) == BallType::PIZZA ? "pizza" : "baskets";
        const LevelData::Storage* const storage = level_.storageAt(at);
        if (!storage)
            report_(key, fmt::format("\"{}{}\" is missing", at.x, at.y));
        else if (level_.preset(at) == BallType::CAULDRON && !isRecipe(*storage))
            report_(key, fmt::format("\"{}{}\": a cauldron needs charges and the two vegetables of a potion", at.x, at.y));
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
        for (const auto& names : level_.helper_elementsGUI)
            for (const std::string& name : names)
                if (std::ranges::find(guideNames, name) == std::end(guideNames))
                    report_("helper_elementsGUI", fmt::format("no \"{}\" exists", name));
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
