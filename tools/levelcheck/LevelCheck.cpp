#include "LevelCheck.h"

#include "FieldAnalysis.h"
#include "data/CellType.h"
#include "data/KeyCellType.h"

#include <algorithm>
#include <cmath>
#include <fmt/ranges.h>
#include <map>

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
constexpr std::string_view lessonElementNames[] = {"panel_moves", "vegetable_bg", "vegetable_first", "vegetable_two",
                                                   "pick",        "locust",       "cat_chubby",      "plus1bonus"};

constexpr std::string_view knownSupplyKeys[] = {"period", "min", "cargo"};
constexpr std::size_t maxTargets = 4; // the panel that shows the targets has no space for more
// Highest allowed probability that three new pieces are the same vegetable. With only three vegetables, it is 1/9, and chain
// reactions last for minutes.
constexpr double maxMatchProbability = 0.08;
// Generous estimates of how many pieces a player can collect for a single target, on average: `maxPiecesPerMove` in each move,
// and `maxPiecesPerSecond` in each second.
constexpr int maxPiecesPerMove = 8, maxPiecesPerSecond = 2;

int vegetableOf(int code) {
    const int type = BallPrimeType::fromPrime(code).type;
    return BallType::isBaseType(type) ? type : 0;
}
int targetOf(int code) { return PieceInfo::find(code) ? PieceInfo::find(code)->levelTargetCode : 0; }

// A cauldron is a piece on the field. It collects two kinds of vegetables, and brews potions from them. Returns true if it can
// brew at least one potion, and if it needs one of the three valid pairs of vegetables.
bool hasValidRecipe(const LevelData::PieceStorage& cauldron) {
    // Returns true if the cauldron needs this vegetable.
    const auto asks = [&](int type) {
        return std::ranges::count(cauldron.needs, type, &LevelData::PieceStorage::NeededPieces::type) > 0;
    };
    return cauldron.needs.size() == 2 && cauldron.potionCount > 0 &&
           ((asks(BallType::WATERMELON) && asks(BallType::TOMATO)) || (asks(BallType::PEPPER) && asks(BallType::AUBERGINE)) ||
            (asks(BallType::PUMPKIN) && asks(BallType::MELON)));
}

// Returns a text with the shape of the field and the kinds of the targets. If two levels have the same text, they are too
// similar. `record` is the data of the level.
std::string levelFingerprint(const rt::Value& record) {
    // Write the targets. Sort them, because their order does not matter.
    std::vector<std::string> targets;
    const rt::Value required = record["questRequirements"];
    for (const auto& [key, count] : required.members()) targets.push_back(key);
    std::ranges::sort(targets);
    std::string text = fmt::format("{} ", fmt::join(targets, " "));

    // Write a character for each cell of the field. The code 0 means that there is no cell.
    for (const auto& row : LevelData::createTileMap(record["groundMap"]))
        for (const int ground : row) text += ground ? '#' : '.';
    return text;
}

class LevelCheck {
public:
    LevelCheck(int number, const rt::Value& record, std::vector<Problem>& problems)
        : levelJson_(record), report_([&problems, number](const std::string& key, const std::string& text) {
              problems.push_back({number, key, text});
          }),
          level_(LevelData::read(record, report_)), fieldAnalysis_(level_) {}

    void run() const {
        checkForUnknownKeys();
        checkForInvalidLimits();
        checkForInvalidPieces();
        checkForUnreachableCells();
        checkTargets();
        checkForInvalidSupplies();
        checkForConflictingSettings();
        checkForMissingEntries();
        checkForInvalidLessonSteps();
    }

private:
    int presetPiece(int row, int column) const { return level_.presetPiece({column, row}); }

    template <class Test>
    int countPresetPieces(Test test) const {
        int count = 0;
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column)
                count += presetPiece(row, column) != 0 && test(presetPiece(row, column));
        return count;
    }
    // In every level, new pieces fall into the field. Returns true if `test` accepts at least one kind of new piece that can
    // appear in this level.
    template <class Test>
    bool hasFallingPiece(Test test) const {
        return std::ranges::any_of(level_.elementsChances, [&](const LevelData::PieceChance& chance) {
            const bool neverFalls = BallType::isCherryBombType(chance.pieceCode) && level_.cherryBombsMax == 0;
            return chance.weight > 0 && !neverFalls && test(chance.pieceCode);
        });
    }

    void checkForUnknownKeys() const {
        for (const auto& [key, value] : levelJson_.members())
            if (std::ranges::find(knownKeys, key) == std::end(knownKeys) && !key.starts_with("suggestCord_step") &&
                !key.starts_with("helper_step"))
                report_(key, "unknown key");
    }

    void checkForInvalidLimits() const {
        const bool isTimed = level_.type == "time";
        if (isTimed && level_.timeLimit == 0) report_("timeLimit", "must be above 0");
        if (!isTimed && level_.maxMoves == 0) report_("moveLimit", "must be above 0");
        if (level_.scoreTargets[0] == level_.scoreTargets[1] || level_.scoreTargets[1] == level_.scoreTargets[2])
            report_("scoreTargets", "two stars have the same score");
    }

    void checkForInvalidPieces() const {
        std::map<int, double> weights;          // by vegetable
        double total = 0, matchProbability = 0; // `matchProbability`: that three new pieces are the same vegetable
        for (const auto& [code, weight] : level_.elementsChances) {
            total += weight;
            if (weight > 0 && vegetableOf(code)) weights[vegetableOf(code)] += weight;
        }
        for (const auto& [vegetable, weight] : weights) matchProbability += std::pow(weight / total, 3);
        if (weights.size() < 3)
            report_("elementsChances", "at least three kinds of vegetables are needed to fill the field");
        else if (matchProbability > maxMatchProbability)
            report_("elementsChances", "too few kinds of vegetables: chain reactions would last for minutes");
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                if (isLineOfThree(row, column, 0, 1) || isLineOfThree(row, column, 1, 0))
                    report_("crysMap", fmt::format("row {}, column {}: a line of three begins in this cell before the first move",
                                                   row, column));
            }
    }

    bool isLineOfThree(int row, int column, int down, int right) const {
        const int kind = vegetableOf(presetPiece(row, column));
        if (!kind || row + 2 * down >= fieldSize || column + 2 * right >= fieldSize) return false;
        return kind == vegetableOf(presetPiece(row + down, column + right)) &&
               kind == vegetableOf(presetPiece(row + 2 * down, column + 2 * right));
    }

    void checkForUnreachableCells() const {
        bool hasCells = false;
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                if (!fieldAnalysis_.hasCell(row, column)) continue;
                hasCells = true;
                const bool isFillable = fieldAnalysis_.reachableCells()[std::size_t(row)][std::size_t(column)];
                if (!isFillable && !fieldAnalysis_.staysBlocked(row, column))
                    report_("groundMap", fmt::format("row {}, column {}: no new piece can reach this cell", row, column));
            }
        if (!hasCells) report_("groundMap", "the level has no cells");
    }

    void checkTargets() const {
        if (level_.questRequirements.empty()) report_("questRequirements", "the level has no targets");
        if (level_.questRequirements.size() > maxTargets)
            report_("questRequirements", fmt::format("the panel has space for only {} targets", maxTargets));
        for (const RequiredItemVO& item : level_.questRequirements) {
            const int supply =
                item.cellType ? fieldAnalysis_.removableObstacleCount(item.cellType) : collectablePieceCount(item.primeType);
            const int collectable = std::min(supply, maxCollectablePieces());
            if (!item.iconName())
                report_("questRequirements", fmt::format("\"{}\" has no icon", item.key));
            else if (!isCountedInThisLevel(item))
                report_("questRequirements", fmt::format("this level never counts the target \"{}\"", item.key));
            else if (collectable < item.requiredCount)
                report_("questRequirements", fmt::format("\"{}\": the target is {}, but only {} can be collected", item.key,
                                                         item.requiredCount, collectable));
        }
    }

    // Returns how many pieces a player can collect for a single target at most, before the moves or the time of the level run
    // out.
    int maxCollectablePieces() const {
        return level_.type == "time" ? maxPiecesPerSecond * level_.timeLimit : maxPiecesPerMove * level_.maxMoves;
    }

    bool isCountedInThisLevel(const RequiredItemVO& item) const {
        if (item.cellType == ObstacleToRemove::FLOWER || item.cellType == ObstacleToRemove::FLOWER_RED)
            return level_.type != "boss";
        return item.cellType || PieceInfo::find(item.primeType)->isCountedAsTarget();
    }

    void checkForInvalidSupplies() const {
        for (const char* key : {"ingredients", "spawnConfig"}) {
            const rt::Value supplies = levelJson_[key];
            for (const auto& [code, supply] : supplies.members())
                for (const auto& [name, value] : supply.members())
                    if (std::ranges::find(knownSupplyKeys, name) == std::end(knownSupplyKeys))
                        report_(key, fmt::format("\"{}\": unknown key \"{}\"", code, name));
        }
        for (const LevelData::PieceSupply& supply : level_.ingredientSupplies)
            if (isSupplyActive(supply) && !isSuppliedAsIngredient(supply.type))
                report_("keyMap", fmt::format("\"{}\" cannot enter the field through any cell", supply.type));
        if (isSuppliedAsIngredient(BallType::PEPPERBOX) && !level_.requiredCount(BallType::PEPPERBOX))
            report_("ingredients", "pepperboxes appear only if they are a target");
        for (int code = BallType::FLASK_GREEN; code <= BallType::BOX_BAD; ++code) reportIfEmpty(code);
        for (const RequiredItemVO& item : level_.questRequirements)
            if (PieceInfo::hasTrait(item.primeType, PieceInfo::INGREDIENT)) checkWayToExit(item.primeType);
    }

    // A flask or box changes some pieces when it opens. The level's entry "ingredients" contains the number of these pieces
    // ("cargo").
    void reportIfEmpty(int code) const {
        if (!PieceInfo::hasTrait(code, PieceInfo::INGREDIENT)) return;
        const auto hasCode = [code](int piece) { return piece == code; };
        const bool appears = isSuppliedAsIngredient(code) || hasFallingPiece(hasCode) || countPresetPieces(hasCode) > 0;
        const auto supply = std::ranges::find(level_.ingredientSupplies, code, &LevelData::PieceSupply::type);
        const bool hasCargo = supply != level_.ingredientSupplies.end() && supply->changedCellCount != 0;
        if (appears && !hasCargo) report_("ingredients", fmt::format("\"{}\" does nothing without a cargo", code));
    }

    void checkWayToExit(int code) const {
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                const bool canStartHere = presetPiece(row, column) == code ||
                                          (isSuppliedAsIngredient(code) && fieldAnalysis_.canIngredientEnter(code, row, column));
                if (canStartHere && !fieldAnalysis_.canReachExit(row, column))
                    report_("keyMap",
                            fmt::format("row {}, column {}: \"{}\" cannot leave the field from here", row, column, code));
            }
    }

    void checkForConflictingSettings() const {
        if (level_.spawnConfig.has_value() != fieldAnalysis_.hasMarkedCell(KeyCellType::SPAWN_BUG))
            report_("spawnConfig", "new bugs need both this key and a cell with the value 7 in keyMap");
        const auto isBomb = [](const LevelData::PieceChance& chance) { return BallType::isCherryBombType(chance.pieceCode); };
        if (level_.cherryBombsMax == 0 && std::ranges::any_of(level_.elementsChances, isBomb))
            report_("cherryBombsMax", "cherry bombs in elementsChances never fall while this value is 0");
    }

    static bool isSupplyActive(const LevelData::PieceSupply& supply) { return supply.minCount > 0 || supply.periodInMoves > 0; }

    bool isSuppliedAsIngredient(int code) const {
        const auto supply = std::ranges::find(level_.ingredientSupplies, code, &LevelData::PieceSupply::type);
        if (supply == level_.ingredientSupplies.end() || !isSupplyActive(*supply)) return false;
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column)
                if (fieldAnalysis_.canIngredientEnter(code, row, column)) return true;
        return false;
    }

    // Returns how many pieces of this kind the player could collect without a limit of moves or time. Returns `unlimited` if new
    // pieces never stop falling.
    int collectablePieceCount(int code) const {
        const auto hasCode = [](int wanted) { return [wanted](int piece) { return piece == wanted; }; };
        // New vegetables keep falling, and the player can match them to get bombs and super vegetables.
        if (BallPrimeType::isFromSuperGroup(code))
            return hasFallingPiece(hasCode(vegetableOf(code))) ? unlimited : countPresetPieces(hasCode(code));
        const auto countsForTarget = [](int target) { return [target](int piece) { return targetOf(piece) == target; }; };
        if (code == BallType::WORM) {
            if (hasFallingPiece(hasCode(BallSubtype::WORM_TRANFORM_1))) return unlimited;
            // Three matched worms turn into a chrysalis, and three matched chrysalises into a butterfly.
            const int worms = countPresetPieces(hasCode(BallSubtype::WORM_TRANFORM_1));
            const int chrysalises = countPresetPieces(hasCode(BallSubtype::WORM_TRANFORM_2)) + worms / 3;
            return countPresetPieces(countsForTarget(BallType::WORM)) + chrysalises / 3;
        }
        if (code == BallType::SHIVERS_GREEN) return collectablePieceCount(BallType::FLASK_GREEN); // the shards of a broken flask
        if (code == BallType::SHIVERS_RED) return collectablePieceCount(BallType::FLASK_RED);
        const bool bugsKeepComing = code == BallType::BUG_PEPPER && level_.spawnConfig && isSupplyActive(*level_.spawnConfig);
        const bool snailsMakeGoo = code == BallType::GOO && countPresetPieces(hasCode(BallType::SNAIL)) > 0;
        if (isSuppliedAsIngredient(code) || bugsKeepComing || snailsMakeGoo || hasFallingPiece(countsForTarget(code)))
            return unlimited;
        return countPresetPieces(countsForTarget(code));
    }

    // Reports each basket, pizza, cauldron, snail and spider without a valid entry in the level record. For example, a spider
    // without an entry never throws a web.
    void checkForMissingEntries() const {
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                const BubblePosition at{column, row};
                if (PieceInfo::hasTrait(level_.presetPiece(at), PieceInfo::COLLECTS_PIECES)) reportCollectorProblems(at);
                if (level_.presetPiece(at) == BallType::SNAIL && !std::ranges::count(level_.snails, at, &LevelData::Snail::cell))
                    report_("snails", fmt::format("the entry \"{}{}\" is missing", row, column));
                if (level_.cellMap[row][column] == CellType::SPIDER &&
                    !std::ranges::count(level_.spiders, at, &LevelData::Spider::cell))
                    report_("spiders", fmt::format("the entry \"{}{}\" is missing", row, column));
            }
    }

    void reportCollectorProblems(BubblePosition at) const {
        const char* const key = level_.presetPiece(at) == BallType::PIZZA ? "pizza" : "baskets";
        const LevelData::PieceStorage* const storage = level_.pieceStorageAt(at);
        if (!storage) return report_(key, fmt::format("the entry \"{}{}\" is missing", at.x, at.y));
        if (level_.presetPiece(at) == BallType::CAULDRON && !hasValidRecipe(*storage))
            report_(key, fmt::format("\"{}{}\": a cauldron needs charges and the two vegetables of a potion", at.x, at.y));
        for (const LevelData::PieceStorage::NeededPieces& need : storage->needs)
            if (collectablePieceCount(need.type) != unlimited)
                report_(key, fmt::format("\"{}{}\" needs \"{}\", but no new pieces of this kind appear", at.x, at.y, need.type));
    }

    void checkForInvalidLessonSteps() const {
        for (std::size_t step = 0; step < LevelData::MAX_LESSON_STEPS; ++step) {
            const std::string key = fmt::format("suggestCord_step{}", step + 1);
            if (level_.lessonHighlightMaps[step] && !level_.lessonTexts[step]) report_(key, "this step has no text");
            if (step > 0 && level_.lessonHighlightMaps[step] && !level_.lessonHighlightMaps[step - 1])
                report_(key, "the previous step is missing");
        }
        for (const auto& names : level_.helper_elementsGUI)
            for (const std::string& name : names)
                if (std::ranges::find(lessonElementNames, name) == std::end(lessonElementNames))
                    report_("helper_elementsGUI", fmt::format("unknown name \"{}\"", name));
    }

    const rt::Value& levelJson_;
    LevelData::ErrorCallback report_;
    LevelData level_;
    FieldAnalysis fieldAnalysis_;
};

} // namespace

// Returns all mistakes that can be found without starting the levels. The keys of `levels` are the numbers of the levels.
std::vector<Problem> checkLevels(const rt::Value& levels) {
    std::vector<Problem> problems;
    for (const auto& [key, record] : levels.members()) {
        const int number = std::stoi(key);
        LevelCheck(number, record, problems).run(); // adds the mistakes of this level to `problems`

        // Compare the level with all levels before it. Two levels must not have the same field and the same targets.
        for (const auto& [other, earlier] : levels.members()) {
            if (other == key) break;
            if (levelFingerprint(earlier) == levelFingerprint(record))
                problems.push_back(
                    {number, "groundMap", fmt::format("the outline and the targets are the same as in level {}", other)});
        }
    }
    return problems;
}

} // namespace levelcheck
