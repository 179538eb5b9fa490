#include "data/LevelData.h"

#include "data/CellType.h"
#include "data/LevelCodes.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int largestNumber = 1'000'000; // limit for all numbers in a level, so that calculations with them cannot overflow
constexpr int maxLessonCellCode = 4, lastCorner = 4;
constexpr std::size_t maxKindsPerStorage = 3, pizzaSectorCount = 8;
constexpr double minLastingPieceShare = 0.01; // minimum share of new pieces that are neither ingredients nor cherry bombs
constexpr std::string_view levelTypes[] = {"move", "boss", "time", "ingrid"};

bool isGroundCode(int code) { return GroundCode::find(code); }
bool isOverlayCode(int code) { return OverlayCode::find(code); }
bool isKeyCellCode(int code) { return code == 0 || KeyCellCode::find(code); }
bool isPresetPieceCode(int code) { return code == 0 || PieceCode::hasTrait(code, PieceCode::PLACEABLE); }
bool isLessonCellCode(int code) { return code >= 0 && code <= maxLessonCellCode; }

int parseCode(std::string_view key) { // returns 0 if `key` is not a whole number
    int number = 0;
    const char* const end = key.data() + key.size();
    return std::from_chars(key.data(), end, number).ptr == end ? number : 0;
}

bool isNumber(const rt::Value& value) { return value.number(-1) >= 0 && value.number() <= largestNumber; }
bool isPositiveNumber(const rt::Value& value) { return isNumber(value) && value.integer() > 0; }

bool isCellKey(std::string_view key) {
    return key.size() == 2 && key[0] >= '0' && key[0] < '0' + fieldSize && key[1] >= '0' && key[1] < '0' + fieldSize;
}
BubblePosition cellFromColumnRow(std::string_view key) { return {key[0] - '0', key[1] - '0'}; }
BubblePosition cellFromRowColumn(std::string_view key) { return {key[1] - '0', key[0] - '0'}; }

// Reads the settings of a level from a record. Invalid settings are reported and left out.
class LevelReader {
public:
    LevelReader(const rt::Value& record, const LevelData::Report& report) : record_(record), report_(report) {}

    int integer(const char* key, int fallback = 0) const { return int(number(key, fallback)); }

    double number(const char* key, double fallback = 0) const {
        const rt::Value value = record_[key];
        if (!value.exists()) return fallback;
        if (isNumber(value)) return value.number();
        report_(key, fmt::format("is not a number from 0 to {}", largestNumber));
        return fallback;
    }

    std::optional<LevelData::TileMap> map(const char* key, bool (*isKnown)(int code)) const {
        const rt::Value rows = record_[key];
        if (!rows.exists()) return {};
        const auto isRow = [](const rt::Value& row) { return row.isList() && row.size() == fieldSize; };
        if (!rows.isList() || rows.size() != fieldSize || !std::ranges::all_of(rows.items(), isRow))
            report_(key, "is not 8 by 8");
        LevelData::TileMap map = LevelData::createTileMap(rows);
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                int& code = map[std::size_t(row)][std::size_t(column)];
                if (isKnown(code)) continue;
                report_(key, fmt::format("row {}, column {}: unknown code {}", row, column, code));
                code = 0;
            }
        return map;
    }

    // Returns the valid entries of the setting `key`, which must be a record. Reports the invalid entries.
    using Entries = std::vector<rt::Value::Member>;
    template <class KeyTest, class ValueTest>
    Entries validEntries(const char* key, KeyTest keyFits, ValueTest valueFits) const {
        const rt::Value all = record_[key];
        if (!all.exists() || (all.isList() && all.empty())) return {}; // an empty list is also accepted
        if (!all.isRecord()) report_(key, "is not a record");
        Entries sound;
        for (const auto& [name, value] : all.members()) {
            if (!keyFits(name))
                report_(key, fmt::format("unknown key \"{}\"", name));
            else if (!valueFits(value))
                report_(key, fmt::format("the value of \"{}\" is invalid", name));
            else
                sound.emplace_back(name, value);
        }
        return sound;
    }

    // Reads a list of objects on the field from the level file. Each key is the position of an object, for example of a snail in
    // the list "snails". Returns only the entries whose cell really contains such an object.
    template <class ValueTest, class Test>
    auto placedObjects(const char* key, BubblePosition (*cellOf)(std::string_view), ValueTest valueFits, Test isThere) const {
        std::vector<std::pair<BubblePosition, rt::Value>> sound;
        for (const auto& [place, value] : validEntries(key, isCellKey, valueFits)) {
            if (isThere(cellOf(place)))
                sound.emplace_back(cellOf(place), value);
            else
                report_(key, fmt::format("the cell \"{}\" does not contain such an object", place));
        }
        return sound;
    }

private:
    const rt::Value& record_;
    const LevelData::Report& report_;
};

// Returns true if `value` tells how many pieces of each kind a basket or cauldron collects. For a cauldron, `value` can also
// contain the member "charges", which is the number of potions.
bool isStorage(const rt::Value& value) {
    return value.isRecord() && value.size() - value.has("charges") <= maxKindsPerStorage &&
           std::ranges::all_of(value.members(), [](const auto& entry) {
               return isPositiveNumber(entry.second) &&
                      (entry.first == "charges" || PieceCode::hasTrait(parseCode(entry.first), PieceCode::STORABLE));
           });
}

void addNeeds(const rt::Value& value, LevelData::Storage& storage) {
    for (const auto& [key, count] : value.members())
        if (key != "charges") storage.needs.push_back({parseCode(key), count.integer()});
}

// Returns which pieces the player must collect for one of the eight sectors of a pizza. `pizza` is a list, or a record with the
// keys "0" to "7".
rt::Value sectorOf(const rt::Value& pizza, std::size_t sector) {
    return pizza.isList() ? pizza[sector] : pizza[std::string_view(std::to_string(sector))];
}

bool isPizza(const rt::Value& value) {
    for (std::size_t i = 0; i < pizzaSectorCount; ++i)
        if (const rt::Value sector = sectorOf(value, i); !isStorage(sector) || sector.size() != 1 || sector.has("charges"))
            return false;
    return value.size() == pizzaSectorCount;
}

// Returns true if `value` is a list with the three settings of a spider: `rotates`, `period` and `direction`.
bool isSpider(const rt::Value& value) {
    const int direction = value[2].integer(-1);
    return value.size() == 3 && isNumber(value[1]) && direction >= 0 && direction < 360 && direction % 45 == 0;
}

bool isSupply(const rt::Value& value) {
    return value.isRecord() && std::ranges::all_of(value.members(), [](const auto& entry) { return isNumber(entry.second); });
}

LevelData::Supply parseSupply(std::string_view key, const rt::Value& value) {
    return {parseCode(key), value["period"].integer(), value["min"].integer(), value["cargo"].integer()};
}

// Returns false if new pieces could fall without end. This can happen if nearly all new pieces are ingredients, because
// ingredients can leave the field immediately and make room for the next pieces.
bool hasEnoughLastingPieces(const std::vector<LevelData::Chance>& chances) {
    double lasting = 0, total = 0;
    bool anyIngredient = false;
    for (const auto& [code, weight] : chances) {
        const bool leaves = PieceCode::hasTrait(code, PieceCode::INGREDIENT);
        anyIngredient |= leaves;
        total += weight;
        // Do not count cherry bombs, because a level has only a limited number of them.
        if (!leaves && !BallType::isCherryBombType(code)) lasting += weight;
    }
    return !anyIngredient || lasting > minLastingPieceShare * total;
}

std::vector<LevelData::Chance> readChances(const LevelReader& read, const LevelData::Report& report) {
    const auto mayFall = [](std::string_view key) {
        return PieceCode::hasTrait(parseCode(key), PieceCode::PLACEABLE) &&
               !PieceCode::hasTrait(parseCode(key), PieceCode::STORAGE);
    };
    std::vector<LevelData::Chance> chances;
    for (const auto& [code, weight] : read.validEntries("elementsChances", mayFall, isNumber))
        chances.push_back({parseCode(code), weight.number()});
    if (hasEnoughLastingPieces(chances)) return chances;
    report("elementsChances", "needs more pieces that are neither ingredients nor cherry bombs");
    chances.clear();
    for (int vegetable = BallType::PEPPER; vegetable <= BallType::MELON; ++vegetable) chances.push_back({vegetable, 1});
    return chances;
}

std::vector<int> readScoreTargets(const rt::Value& record, const LevelData::Report& report) {
    const rt::Value list = record["scoreTargets"];
    std::vector<int> targets;
    for (const rt::Value& target : list.items()) targets.push_back(target.integer());
    if (targets.size() == 3 && targets[0] > 0 && std::ranges::is_sorted(targets)) return targets;
    report("scoreTargets", "must contain three increasing scores");
    return {100, 150, 200};
}

void readTutorial(const LevelReader& read, const rt::Value& record, LevelData& level) {
    for (int step = 0; step < LevelData::TUTORIAL_STEPS; ++step) {
        const std::size_t i = std::size_t(step);
        level.helperCellMaps[i] = read.map(fmt::format("suggestCord_step{}", step + 1).c_str(), isLessonCellCode);
        const rt::Value text = record[std::string_view(fmt::format("helper_step{}_text", step + 1))];
        if (text.isText()) level.helperTexts[i] = text.text();
    }
    const auto isStep = [](std::string_view key) { return key.size() == 1 && key[0] >= '1' && key[0] <= '4'; };
    const auto areNames = [](const rt::Value& names) { return names.isRecord() || (names.isList() && names.empty()); };
    for (const auto& [step, names] : read.validEntries("helper_elementsGUI", isStep, areNames))
        for (const auto& [key, name] : names.members())
            level.helper_elementsGUI[std::size_t(parseCode(step) - 1)].push_back(name.text());
    const auto isCorner = [](const rt::Value& corner) { return isNumber(corner) && corner.integer() <= lastCorner; };
    for (const auto& [step, corner] : read.validEntries("helper_cat", isStep, isCorner))
        level.helper_cat[std::size_t(parseCode(step) - 1)] = corner.integer();
}

// Removes pieces from cells that cannot contain a piece. Also removes the pieces under baskets, cauldrons and pizzas, which cover
// two by two cells.
void removeMisplacedPieces(const LevelData::Report& report, LevelData& level) {
    if (!level.crysMap) return;
    const auto holdsPiece = [&level](int row, int column) {
        return row < fieldSize && column < fieldSize && level.groundMap[std::size_t(row)][std::size_t(column)] != 0 &&
               !OverlayCode::find(level.cellMap[std::size_t(row)][std::size_t(column)])->hasTrait(OverlayCode::FILLS_CELL);
    };
    const auto leaveOut = [&](int row, int column, const char* reason) {
        int& piece = (*level.crysMap)[std::size_t(row)][std::size_t(column)];
        if (piece != 0) report("crysMap", fmt::format("row {}, column {}: {}", row, column, reason));
        piece = 0;
    };
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column) {
            if (!holdsPiece(row, column)) leaveOut(row, column, "this cell cannot contain a piece");
            if (!PieceCode::hasTrait((*level.crysMap)[std::size_t(row)][std::size_t(column)], PieceCode::LARGE)) continue;
            if (!holdsPiece(row, column + 1) || !holdsPiece(row + 1, column) || !holdsPiece(row + 1, column + 1)) {
                leaveOut(row, column, "there is no room for the storage, which needs two by two cells");
                continue;
            }
            for (const auto& [down, right] : {std::pair{0, 1}, {1, 0}, {1, 1}})
                leaveOut(row + down, column + right, "this cell is covered by a large storage");
        }
}

void readStorages(const LevelReader& read, const LevelData::Report& report, LevelData& level) {
    const auto holdsPizza = [&level](BubblePosition at) { return level.presetPiece(at) == BallType::PIZZA; };
    const auto holdsOther = [&](BubblePosition at) {
        return PieceCode::hasTrait(level.presetPiece(at), PieceCode::STORAGE) && !holdsPizza(at);
    };
    for (const auto& [at, value] : read.placedObjects("baskets", cellFromColumnRow, isStorage, holdsOther)) {
        LevelData::Storage storage{at, {}, value["charges"].integer()};
        addNeeds(value, storage);
        if (level.presetPiece(at) == BallType::MINI_BASKET && storage.needs.size() > 1) {
            report("baskets", fmt::format("the mini basket \"{}{}\" can need only one kind of piece", at.x, at.y));
            storage.needs.resize(1);
        }
        level.baskets.push_back(std::move(storage));
    }
    for (const auto& [at, value] : read.placedObjects("pizza", cellFromColumnRow, isPizza, holdsPizza)) {
        level.pizzas.push_back({at, {}});
        for (std::size_t sector = 0; sector < pizzaSectorCount; ++sector) addNeeds(sectorOf(value, sector), level.pizzas.back());
    }
}

void readMechanics(const LevelReader& read, const rt::Value& record, const LevelData::Report& report, LevelData& level) {
    const auto holdsSpider = [&level](BubblePosition at) { return level.cellMap[at.y][at.x] == CellType::SPIDER; };
    for (const auto& [at, value] : read.placedObjects("spiders", cellFromRowColumn, isSpider, holdsSpider))
        level.spiders.push_back({at, value[0].boolean(), value[1].integer(), value[2].integer()});
    const auto holdsSnail = [&level](BubblePosition at) { return level.presetPiece(at) == BallType::SNAIL; };
    for (const auto& [at, value] : read.placedObjects("snails", cellFromRowColumn, isPositiveNumber, holdsSnail))
        level.snails.push_back({at, value.integer()});
    const auto holdsBomb = [&level](BubblePosition at) { return BallType::isCherryBombType(level.presetPiece(at)); };
    for (const auto& [at, value] : read.placedObjects("cherryBombs", cellFromRowColumn, isPositiveNumber, holdsBomb))
        level.cherryBombs.push_back({at, value.integer()});

    const auto isIngredient = [](std::string_view key) { return PieceCode::hasTrait(parseCode(key), PieceCode::INGREDIENT); };
    for (const auto& [key, value] : read.validEntries("ingredients", isIngredient, isSupply))
        level.ingredients.push_back(parseSupply(key, value));
    const auto isBug = [](std::string_view key) { return parseCode(key) == BallType::BUG_PEPPER; };
    for (const auto& [key, value] : read.validEntries("spawnConfig", isBug, isSupply))
        level.spawnConfig = parseSupply(key, value);
    if (record["spawnConfig"].isRecord() && !level.spawnConfig) report("spawnConfig", "needs the entry \"91\"");

    level.cherryBombsMax = read.integer("cherryBombsMax");
    level.cherryBombTime = read.integer("cherryBombTime", 99);
    level.throwSnowPeriod = read.integer("throwSnowPeriod");
    level.throwSnowBalls = read.number("throwSnowBalls");
    level.hasSandWorm = read.integer("sandWorm");
}

} // namespace

LevelData::TileMap LevelData::createTileMap(const rt::Value& rows) {
    TileMap map(fieldSize, std::vector<int>(fieldSize, 0));
    for (std::size_t row = 0; row < fieldSize; ++row)
        for (std::size_t column = 0; column < fieldSize; ++column) map[row][column] = rows[row][column].integer();
    return map;
}

LevelData LevelData::read(const rt::Value& record, const Report& report) {
    const LevelReader read(record, report);
    LevelData level;
    level.level = read.integer("id");
    level.type = record["type"].text();
    if (std::ranges::find(levelTypes, level.type) == std::end(levelTypes)) {
        report("type", fmt::format("unknown type \"{}\"", level.type));
        level.type = levelTypes[0];
    }
    level.maxMoves = read.integer("moveLimit");
    level.timeLimit = read.integer("timeLimit");
    level.scoreTargets = readScoreTargets(record, report);
    level.hasHardLevelIcon = read.integer("tobrel");

    level.elementsChances = readChances(read, report);
    const auto isTarget = [](const std::string& key) { return RequiredItemVO(key).isKnown(); };
    for (const auto& [key, count] : read.validEntries("questRequirements", isTarget, isPositiveNumber))
        level.questRequirements.emplace_back(key, count.integer());

    if (!record["groundMap"].exists()) report("groundMap", "is missing");
    level.groundMap = read.map("groundMap", isGroundCode).value_or(createTileMap({}));
    level.cellMap = read.map("cellMap", isOverlayCode).value_or(createTileMap({}));
    level.keyMap = read.map("keyMap", isKeyCellCode);
    level.crysMap = read.map("crysMap", isPresetPieceCode);
    removeMisplacedPieces(report, level);
    readTutorial(read, record, level);
    readStorages(read, report, level);
    readMechanics(read, record, report, level);
    return level;
}

const LevelData::Storage* LevelData::storageAt(BubblePosition at) const {
    for (const auto* storages : {&baskets, &pizzas})
        if (const auto found = std::ranges::find(*storages, at, &Storage::cell); found != storages->end()) return &*found;
    return nullptr;
}

int LevelData::requiredCount(int code) const {
    const auto found = std::ranges::find(questRequirements, code, &RequiredItemVO::primeType);
    return found != questRequirements.end() ? found->requiredCount : 0;
}

} // namespace hollyfen
