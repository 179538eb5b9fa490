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
constexpr int maxHighlightCode = 4, screenCornerCount = 4;
constexpr std::size_t maxKindsPerStorage = 3, pizzaSectorCount = 8;
constexpr double minLastingPieceShare = 0.01; // minimum share of new pieces that are neither ingredients nor cherry bombs
constexpr std::string_view levelTypes[] = {"move", "boss", "time", "ingrid"};
constexpr int defaultCherryBombMoves = 99;

// Converts a code in the level file from a text to a number. Returns 0 if the text is not a whole number.
int parseCode(std::string_view key) {
    int number = 0;
    const char* const end = key.data() + key.size();
    return std::from_chars(key.data(), end, number).ptr == end ? number : 0;
}

bool isNumber(const rt::Value& value) { return value.number(-1) >= 0 && value.number() <= largestNumber; }
bool isPositiveNumber(const rt::Value& value) { return isNumber(value) && value.integer() > 0; }

// The position of a cell is written as two digits. In some lists, the column comes first, and in others, the row comes first.
bool isCellPosition(std::string_view key) {
    const auto isCoordinate = [](char digit) { return digit >= '0' && digit < '0' + fieldSize; };
    return key.size() == 2 && isCoordinate(key[0]) && isCoordinate(key[1]);
}
BubblePosition cellFromColumnRow(std::string_view key) { return {key[0] - '0', key[1] - '0'}; }
BubblePosition cellFromRowColumn(std::string_view key) { return {key[1] - '0', key[0] - '0'}; }

int codeAt(const LevelData::TileMap& map, int row, int column) { return map[std::size_t(row)][std::size_t(column)]; }

// An object on the field that has settings in the level file, for example a snail.
struct PlacedObject {
    BubblePosition cell;
    rt::Value settings;
};

// Describes the entry `key` in the level file, which contains the settings of all objects of one kind, for example of all snails.
struct ObjectKind {
    const char* key;
    BubblePosition (*parseCell)(std::string_view);  // the names of the settings are positions; converts a name to a cell
    bool (*areValidSettings)(const rt::Value&);     // checks the settings of one object
    std::function<bool(BubblePosition)> isObjectAt; // returns true if the cell contains an object of this kind
};

// Reads the settings of a level from a record. Invalid settings are reported and left out.
class LevelReader {
public:
    LevelReader(const rt::Value& record, const LevelData::ErrorCallback& report) : record_(record), report_(report) {}

    int integer(const char* key, int fallback = 0) const { return int(number(key, fallback)); }

    double number(const char* key, double fallback = 0) const {
        const rt::Value value = record_[key];
        if (!value.exists()) return fallback;
        if (isNumber(value)) return value.number();
        report_(key, fmt::format("is not a number from 0 to {}", largestNumber));
        return fallback;
    }

    // Reads a map of the field. Replaces unknown codes with 0. Returns an empty value if the level has no such map.
    std::optional<LevelData::TileMap> tileMap(const char* key, bool (*isKnown)(int code)) const {
        const rt::Value rows = record_[key];
        if (!rows.exists()) return {};
        const auto isComplete = [](const rt::Value& list) { return list.isList() && list.size() == fieldSize; };
        if (!isComplete(rows) || !std::ranges::all_of(rows.items(), isComplete)) report_(key, "is not 8 by 8");
        LevelData::TileMap map = LevelData::createTileMap(rows);
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                int& code = map[std::size_t(row)][std::size_t(column)];
                if (code == 0 || isKnown(code)) continue; // 0 is valid in every map
                report_(key, fmt::format("row {}, column {}: unknown code {}", row, column, code));
                code = 0;
            }
        return map;
    }

    // Returns the valid entries of the setting `key`, which must be a record. Reports the invalid entries.
    template <class KeyTest, class ValueTest>
    std::vector<rt::Value::Member> validEntries(const char* key, KeyTest isValidKey, ValueTest isValidValue) const {
        const rt::Value all = record_[key];
        const bool isEmptyList = all.isList() && all.empty(); // the level file may contain [] instead of an empty record
        if (!all.exists() || isEmptyList) return {};
        if (!all.isRecord()) report_(key, "is not a record");
        std::vector<rt::Value::Member> validOnes;
        for (const auto& [name, value] : all.members()) {
            if (!isValidKey(name))
                report_(key, fmt::format("unknown key \"{}\"", name));
            else if (!isValidValue(value))
                report_(key, fmt::format("the value of \"{}\" is invalid", name));
            else
                validOnes.emplace_back(name, value);
        }
        return validOnes;
    }

    // Returns the objects of one kind. Leaves out invalid settings, and settings for cells that do not contain such an object.
    std::vector<PlacedObject> placedObjects(const ObjectKind& kind) const {
        std::vector<PlacedObject> objects;
        for (const auto& [position, settings] : validEntries(kind.key, isCellPosition, kind.areValidSettings)) {
            const BubblePosition cell = kind.parseCell(position);
            if (kind.isObjectAt(cell))
                objects.push_back({cell, settings});
            else
                report_(kind.key, fmt::format("the cell \"{}\" does not contain such an object", position));
        }
        return objects;
    }

private:
    const rt::Value& record_;
    const LevelData::ErrorCallback& report_;
};

// Checks the settings of a basket or cauldron in the level file. Returns true if they are valid.
//
// The settings say how many pieces of each kind the basket or cauldron collects. For example, `{"1": 5, "4": 5}` means 5 peppers
// (code 1) and 5 tomatoes (code 4). For a cauldron, there is one more member, "charges". It is the number of potions that the
// cauldron brews.
bool areValidStorageSettings(const rt::Value& value) {
    // There can be up to three kinds of pieces.
    const std::size_t kindCount = value.size() - (value.has("charges") ? 1 : 0);
    if (!value.isRecord() || kindCount > maxKindsPerStorage) return false;

    // Each kind must be a piece that can be collected in this way, and each number must be positive.
    return std::ranges::all_of(value.members(), [](const rt::Value::Member& member) {
        const auto& [key, count] = member;
        const bool isValidKey = key == "charges" || PieceInfo::hasTrait(parseCode(key), PieceInfo::FITS_IN_BASKET);
        return isValidKey && isPositiveNumber(count);
    });
}

// Reads how many pieces of each kind a basket or cauldron collects.
std::vector<LevelData::PieceStorage::NeededPieces> parseNeeds(const rt::Value& settings) {
    std::vector<LevelData::PieceStorage::NeededPieces> needs;
    for (const auto& [key, count] : settings.members())
        if (key != "charges") needs.push_back({parseCode(key), count.integer()});
    return needs;
}

// Returns the settings of the eight sectors of a pizza. The level file contains them as a list, or as a record with the keys "0"
// to "7".
rt::Value::Items sectorsOf(const rt::Value& pizza) {
    rt::Value::Items sectors;
    for (std::size_t i = 0; i < pizzaSectorCount; ++i)
        sectors.push_back(pizza.isList() ? pizza[i] : pizza[std::string_view(std::to_string(i))]);
    return sectors;
}

// Returns true if each of the eight sectors needs exactly one kind of piece.
bool areValidPizzaSettings(const rt::Value& value) {
    const auto needsOneKind = [](const rt::Value& sector) {
        return areValidStorageSettings(sector) && sector.size() == 1 && !sector.has("charges");
    };
    return value.size() == pizzaSectorCount && std::ranges::all_of(sectorsOf(value), needsOneKind);
}

// Returns true if `value` is a list with the three settings of a spider: `rotates`, `period` and `direction`.
bool areValidSpiderSettings(const rt::Value& value) {
    const rt::Value period = value[1];
    const int direction = value[2].integer(-1); // degrees
    const bool isValidDirection = direction >= 0 && direction < 360 && direction % 45 == 0;
    return value.size() == 3 && isNumber(period) && isValidDirection;
}

LevelData::Spider parseSpider(BubblePosition cell, const rt::Value& settings) {
    const rt::Value rotates = settings[0], period = settings[1], direction = settings[2];
    return {.cell = cell, .rotates = rotates.boolean(), .periodInMoves = period.integer(), .direction = direction.integer()};
}

// Returns true if `value` tells how often new pieces of one kind appear during the level: all its settings must be numbers.
bool isValidPieceSupply(const rt::Value& value) {
    const auto hasNumber = [](const rt::Value::Member& member) { return isNumber(member.second); };
    return value.isRecord() && std::ranges::all_of(value.members(), hasNumber);
}

LevelData::PieceSupply parsePieceSupply(std::string_view key, const rt::Value& value) {
    return {.type = parseCode(key),
            .periodInMoves = value["period"].integer(),
            .minCount = value["min"].integer(),
            .changedCellCount = value["cargo"].integer()};
}

// Checks how often each kind of piece falls into the field. Returns false if nearly all new pieces are ingredients. Ingredients
// can leave the field immediately and make room for the next pieces, so new pieces could fall without end.
bool canFillField(const std::vector<LevelData::PieceChance>& chances) {
    // Add up the weights of all pieces, and of the lasting pieces, which stay on the field. A piece with a higher weight falls
    // more often.
    double lastingWeight = 0, totalWeight = 0;
    bool hasIngredients = false;
    for (const auto& [code, weight] : chances) {
        totalWeight += weight;
        const bool isIngredient = PieceInfo::hasTrait(code, PieceInfo::INGREDIENT);
        if (isIngredient) hasIngredients = true;
        // Do not count cherry bombs, because a level has only a limited number of them.
        if (!isIngredient && !BallType::isCherryBombType(code)) lastingWeight += weight;
    }

    // If there are ingredients, more than 1 % of all new pieces must be lasting pieces.
    return !hasIngredients || lastingWeight > minLastingPieceShare * totalWeight;
}

// Reads how often each kind of piece falls into the field during the level.
std::vector<LevelData::PieceChance> readChances(const LevelReader& read, const LevelData::ErrorCallback& report) {
    // Returns true if this kind of piece may fall. `key` is its code. "Placeable" pieces are all pieces that can be on the field
    // when the level starts. They may also fall, except for storages, such as baskets.
    const auto mayFall = [](std::string_view key) {
        const int code = parseCode(key);
        const bool isStorage = PieceInfo::hasTrait(code, PieceInfo::COLLECTS_PIECES);
        return PieceInfo::hasTrait(code, PieceInfo::PLACEABLE_AT_START) && !isStorage;
    };

    // Each entry contains the code of a piece and its weight. A piece with a higher weight falls more often.
    std::vector<LevelData::PieceChance> chances;
    for (const auto& [code, weight] : read.validEntries("elementsChances", mayFall, isNumber))
        chances.push_back({parseCode(code), weight.number()});

    // Some pieces, the ingredients, can leave the field as soon as they have fallen, and new pieces then take their place. If
    // nearly all new pieces were ingredients, this would never end. So some of the new pieces must be lasting pieces, such as
    // vegetables. Cherry bombs do not count as lasting pieces, because a level has only a limited number of them.
    if (canFillField(chances)) return chances;

    // Report the mistake. Let the six vegetables fall instead, all equally often.
    report("elementsChances", "needs more pieces that are neither ingredients nor cherry bombs");
    chances.clear();
    for (int vegetable = BallType::PEPPER; vegetable <= BallType::MELON; ++vegetable) chances.push_back({vegetable, 1});
    return chances;
}

// Reads the three scores that the player needs for one, two and three stars.
std::vector<int> readScoreTargets(const rt::Value& record, const LevelData::ErrorCallback& report) {
    const rt::Value list = record["scoreTargets"];
    std::vector<int> targets;
    for (const rt::Value& target : list.items()) targets.push_back(target.integer());
    const bool areValid = targets.size() == 3 && targets[0] > 0 && std::ranges::is_sorted(targets);
    if (areValid) return targets;

    // Report the mistake, and use normal scores instead.
    report("scoreTargets", "must contain three increasing scores");
    return {100, 150, 200};
}

// The steps of a lesson are numbered from "1" to "4" in the level file, and from 0 to 3 in LevelData.
bool isStepNumber(std::string_view key) { return key.size() == 1 && key[0] >= '1' && key[0] <= '4'; }
std::size_t stepIndex(std::string_view stepNumber) { return std::size_t(stepNumber[0] - '1'); }

// A level can begin with a lesson of up to four steps. This function reads which parts of the level's panel each step highlights.
// For example, `{"1": {"panel_moves": "panel_moves"}}` means that the first step highlights the number of moves. The level file
// contains the name of each part twice.
void readHighlightedParts(const LevelReader& read, LevelData& level) {
    const auto isRecordOrEmptyList = [](const rt::Value& parts) { // [] means that the step highlights nothing
        return parts.isRecord() || (parts.isList() && parts.empty());
    };
    for (const auto& [stepNumber, parts] : read.validEntries("helper_elementsGUI", isStepNumber, isRecordOrEmptyList)) {
        std::vector<std::string>& highlightedParts = level.helper_elementsGUI[stepIndex(stepNumber)]; // step "1" has the index 0
        for (const auto& [sameName, name] : parts.members()) highlightedParts.push_back(name.text());
    }
}

// Reads in which corner of the screen the cook stands, who explains the steps of the lesson.
void readScreenCornersOfCook(const LevelReader& read, LevelData& level) {
    const auto isCorner = [](const rt::Value& corner) { return isNumber(corner) && corner.integer() <= screenCornerCount; };
    for (const auto& [stepNumber, corner] : read.validEntries("helper_cat", isStepNumber, isCorner))
        level.helper_cat[stepIndex(stepNumber)] = corner.integer();
}

// Reads the lesson at the beginning of the level. The lesson explains something new to the player, in up to four steps.
void readTutorial(const LevelReader& read, const rt::Value& record, LevelData& level) {
    for (std::size_t i = 0; i < LevelData::MAX_LESSON_STEPS; ++i) {
        const std::size_t stepNumber = i + 1;

        // Read which cells this step highlights. The map contains a code from 0 to 4 for each cell of the field. 0 means that the
        // cell is not highlighted.
        const auto isHighlight = [](int code) { return code >= 1 && code <= maxHighlightCode; };
        level.lessonHighlightMaps[i] = read.tileMap(fmt::format("suggestCord_step{}", stepNumber).c_str(), isHighlight);

        // Read the key of the text that explains this step.
        const rt::Value text = record[std::string_view(fmt::format("helper_step{}_text", stepNumber))];
        if (text.isText()) level.lessonTexts[i] = text.text();
    }

    // Read the settings that contain all steps together.
    readHighlightedParts(read, level);    // which buttons and numbers beside the field each step highlights
    readScreenCornersOfCook(read, level); // in which corner of the screen a cook stands and explains the step
}

// Reads the four maps that describe the field at the start of the level. Each map contains a number for each of the 64 cells. For
// example, 1 in the map of the ground means soil, and 0 in the map of the obstacles means that there is no obstacle. tileMap()
// reports unknown numbers, and replaces them by 0.
void readTileMaps(const LevelReader& read, const rt::Value& record, const LevelData::ErrorCallback& report, LevelData& level) {
    const LevelData::TileMap onlyZeros = LevelData::createTileMap({});

    // The ground, for example soil or glass. Every level must have this map.
    const auto isGround = [](int code) { return GroundInfo::find(code) != nullptr; };
    if (!record["groundMap"].exists()) report("groundMap", "is missing");
    level.groundMap = read.tileMap("groundMap", isGround).value_or(onlyZeros);

    // Obstacles, for example clouds. A level without this map has no obstacles.
    const auto isObstacle = [](int code) { return OverlayInfo::find(code) != nullptr; };
    level.cellMap = read.tileMap("cellMap", isObstacle).value_or(onlyZeros);

    // The other two maps are optional, and `level` stores them as std::optional.
    // - The cells in which pieces enter or leave the field
    const auto isEntryOrExit = [](int code) { return EntranceOrExitInfo::find(code) != nullptr; };
    level.keyMap = read.tileMap("keyMap", isEntryOrExit);
    // - The pieces that are on the field when the level starts
    const auto canBeOnFieldAtStart = [](int code) { return PieceInfo::hasTrait(code, PieceInfo::PLACEABLE_AT_START); };
    level.crysMap = read.tileMap("crysMap", canBeOnFieldAtStart);
}

// Called when a level is read. `level.crysMap` contains the pieces at the start of the level. Removes pieces from cells that
// cannot contain a piece, and reports each of them.
void removeMisplacedPieces(const LevelData::ErrorCallback& report, LevelData& level) {
    if (!level.crysMap) return; // the level begins with random pieces

    // A cell can hold a piece if the cell exists, and if no obstacle fills it, such as a flower.
    const auto canHoldPiece = [&level](int row, int column) {
        if (row >= fieldSize || column >= fieldSize || codeAt(level.groundMap, row, column) == 0) return false;
        return !OverlayInfo::find(codeAt(level.cellMap, row, column))->hasTrait(OverlayInfo::FILLS_CELL);
    };
    // Empties a cell. Reports this only if the cell contains a piece.
    const auto removePiece = [&](int row, int column, const char* reason) {
        int& piece = (*level.crysMap)[std::size_t(row)][std::size_t(column)];
        if (piece != 0) report("crysMap", fmt::format("row {}, column {}: {}", row, column, reason));
        piece = 0;
    };

    constexpr const char* coveredByStorage = "this cell is covered by a large storage";
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column) {
            if (!canHoldPiece(row, column)) removePiece(row, column, "this cell cannot contain a piece");

            // Baskets, cauldrons and pizzas are large storages. They cover two by two cells, and this cell is the upper left one.
            const bool isLargeStorage = PieceInfo::hasTrait(codeAt(*level.crysMap, row, column), PieceInfo::COVERS_FOUR_CELLS);
            if (!isLargeStorage) continue;

            // If the other three cells are usable, remove the pieces from them. Otherwise, remove the storage itself.
            const bool hasRoom =
                canHoldPiece(row, column + 1) && canHoldPiece(row + 1, column) && canHoldPiece(row + 1, column + 1);
            if (hasRoom) {
                removePiece(row, column + 1, coveredByStorage);
                removePiece(row + 1, column, coveredByStorage);
                removePiece(row + 1, column + 1, coveredByStorage);
            } else {
                removePiece(row, column, "there is no room for the storage, which needs two by two cells");
            }
        }
}

// Reads which pieces the player must collect in each basket and in each cauldron. For example, `"baskets": {"36": {"1": 5}}` in
// the level file means: the basket in column 3 and row 6 needs 5 pieces with the code 1.
void readBasketsAndCauldrons(const LevelReader& read, const LevelData::ErrorCallback& report, LevelData& level) {
    // Pizzas also collect pieces, but readPizzas() reads their settings.
    const auto hasBasketOrCauldron = [&level](BubblePosition cell) {
        const int piece = level.presetPiece(cell); // the piece that is in the cell when the level starts
        return PieceInfo::hasTrait(piece, PieceInfo::COLLECTS_PIECES) && piece != BallType::PIZZA;
    };

    // Get the valid entries. placedObjects() reports and leaves out all others, such as entries for cells without a basket.
    const auto basketsAndCauldrons = read.placedObjects({.key = "baskets",
                                                         .parseCell = cellFromColumnRow,
                                                         .areValidSettings = areValidStorageSettings,
                                                         .isObjectAt = hasBasketOrCauldron});

    for (const auto& [cell, settings] : basketsAndCauldrons) {
        const int potionCount = settings["charges"].integer(); // a cauldron contains potions; for a basket, this is 0
        LevelData::PieceStorage storage{.cell = cell, .needs = parseNeeds(settings), .potionCount = potionCount};

        // A mini basket collects only one kind of piece. Remove all other kinds.
        const bool isMiniBasket = level.presetPiece(cell) == BallType::MINI_BASKET;
        if (isMiniBasket && storage.needs.size() > 1) {
            report("baskets", fmt::format("the mini basket \"{}{}\" can need only one kind of piece", cell.x, cell.y));
            storage.needs.resize(1);
        }

        level.baskets.push_back(std::move(storage));
    }
}

// Reads which pieces the player must collect for each pizza. A pizza has eight sectors, and each of them needs one kind of piece.
// For example, `"pizza": {"32": [{"1": 5}, ...]}` in the level file means: the first sector of the pizza in column 3 and row 2
// needs 5 pieces with the code 1.
void readPizzas(const LevelReader& read, LevelData& level) {
    // Get the cell and the settings of each pizza. placedObjects() reports and leaves out invalid ones.
    const auto hasPizza = [&level](BubblePosition cell) { return level.presetPiece(cell) == BallType::PIZZA; };
    const auto pizzas = read.placedObjects({
        .key = "pizza",
        .parseCell = cellFromColumnRow,            // the text "32" means column 3 and row 2
        .areValidSettings = areValidPizzaSettings, // there must be eight sectors, and each must need exactly one kind of piece
        .isObjectAt = hasPizza,                    // there must be a pizza in the cell
    });

    // Store what the eight sectors of each pizza need.
    for (const auto& [cell, settings] : pizzas) {
        LevelData::PieceStorage pizza{.cell = cell};
        for (const rt::Value& sector : sectorsOf(settings)) {
            const auto neededKinds = parseNeeds(sector);
            pizza.needs.push_back(neededKinds.front()); // a sector needs only one kind
        }
        level.pizzas.push_back(std::move(pizza));
    }
}

// Reads the settings of the spiders, snails and cherry bombs that are on the field when the level starts. For each kind,
// placedObjects() returns the cells and their settings. It reports and leaves out invalid settings, and settings for cells
// without such an object.
void readAnimalsAndBombs(const LevelReader& read, LevelData& level) {
    // Spiders: how often and in which direction they throw webs
    const auto hasSpider = [&level](BubblePosition cell) { return level.cellMap[cell.y][cell.x] == CellType::SPIDER; };
    const auto spiders = read.placedObjects(
        {.key = "spiders", .parseCell = cellFromRowColumn, .areValidSettings = areValidSpiderSettings, .isObjectAt = hasSpider});
    for (const auto& [cell, settings] : spiders) level.spiders.push_back(parseSpider(cell, settings));

    // Snails: how many hits remove them
    const auto hasSnail = [&level](BubblePosition cell) { return level.presetPiece(cell) == BallType::SNAIL; };
    const auto snails = read.placedObjects(
        {.key = "snails", .parseCell = cellFromRowColumn, .areValidSettings = isPositiveNumber, .isObjectAt = hasSnail});
    for (const auto& [cell, hitPoints] : snails) level.snails.push_back({cell, hitPoints.integer()});

    // Cherry bombs: after how many moves they explode
    const auto hasBomb = [&level](BubblePosition cell) { return BallType::isCherryBombType(level.presetPiece(cell)); };
    const auto bombs = read.placedObjects(
        {.key = "cherryBombs", .parseCell = cellFromRowColumn, .areValidSettings = isPositiveNumber, .isObjectAt = hasBomb});
    for (const auto& [cell, countdown] : bombs) level.cherryBombs.push_back({cell, countdown.integer()});
}

// Reads how often new ingredients appear during the level. Ingredients are pieces that the player must bring to an exit of the
// field. For example, `"ingredients": {"800": {"min": 2}}` in the level file means: new green flasks (code 800) appear if fewer
// than 2 are on the field.
void readIngredientSpawning(const LevelReader& read, LevelData& level) {
    const auto isIngredient = [](std::string_view key) { return PieceInfo::hasTrait(parseCode(key), PieceInfo::INGREDIENT); };
    for (const auto& [key, supply] : read.validEntries("ingredients", isIngredient, isValidPieceSupply))
        level.ingredientSupplies.push_back(parsePieceSupply(key, supply));
}

// Reads how often bugs appear during the level. The only valid entry of `spawnConfig` is "91", the code for all kinds of bugs.
void readBugSpawning(const LevelReader& read, const rt::Value& record, const LevelData::ErrorCallback& report, LevelData& level) {
    constexpr int allBugs = BallType::BUG_PEPPER;
    const auto isForAllBugs = [](std::string_view key) { return parseCode(key) == allBugs; };
    for (const auto& [key, supply] : read.validEntries("spawnConfig", isForAllBugs, isValidPieceSupply))
        level.spawnConfig = parsePieceSupply(key, supply);
    const bool isEntryMissing = record["spawnConfig"].isRecord() && !level.spawnConfig;
    if (isEntryMissing) report("spawnConfig", "needs the entry \"91\"");
}

// Reads which dangers appear during the level.
void readDangers(const LevelReader& read, LevelData& level) {
    // Cherry bombs: how many can be on the field at the same time, and after how many moves they explode
    level.cherryBombsMax = read.integer("cherryBombsMax");
    level.cherryBombTime = read.integer("cherryBombTime", defaultCherryBombMoves);

    // Snowballs: every how many moves they fall, and how many on average
    level.throwSnowPeriod = read.integer("throwSnowPeriod");
    level.throwSnowBalls = read.number("throwSnowBalls");

    level.hasSandWorm = read.integer("sandWorm"); // 1: a worm eats vegetables and leaves holes; 0: there is no such worm
}

} // namespace

LevelData::TileMap LevelData::createTileMap(const rt::Value& rows) {
    TileMap map(fieldSize, std::vector<int>(fieldSize, 0));
    for (std::size_t row = 0; row < fieldSize; ++row)
        for (std::size_t column = 0; column < fieldSize; ++column) map[row][column] = rows[row][column].integer();
    return map;
}

// Reads a level from its record in the level file. Calls `report` for each mistake in the record. The invalid setting is then
// left out or replaced, so that the level can still be played.
LevelData LevelData::read(const rt::Value& record, const ErrorCallback& report) {
    const LevelReader read(record, report);
    LevelData level;

    // The number and the type of the level. If the type is unknown, the level gets the normal type "move".
    level.level = read.integer("id");
    level.type = record["type"].text();
    const bool isKnownType = std::ranges::find(levelTypes, level.type) != std::end(levelTypes);
    if (!isKnownType) {
        report("type", fmt::format("unknown type \"{}\"", level.type));
        level.type = levelTypes[0];
    }

    // The limits, and the scores for one, two and three stars
    level.maxMoves = read.integer("moveLimit");
    level.timeLimit = read.integer("timeLimit");
    level.scoreTargets = readScoreTargets(record, report);
    level.hasHardLevelIcon = read.integer("tobrel"); // the name of this setting in the level files

    // How often each kind of piece falls into the field, and what the player must collect
    level.elementsChances = readChances(read, report);
    const auto isTarget = [](const std::string& key) { return RequiredItemVO(key).isKnown(); };
    for (const auto& [key, count] : read.validEntries("questRequirements", isTarget, isPositiveNumber))
        level.questRequirements.emplace_back(key, count.integer());

    // The ground, the obstacles and the pieces of each cell
    readTileMaps(read, record, report, level);
    removeMisplacedPieces(report, level);

    // Everything else. This must come after the maps, because for example the settings of a snail are only valid if the map
    // contains this snail.
    readTutorial(read, record, level);
    readBasketsAndCauldrons(read, report, level);
    readPizzas(read, level);
    readAnimalsAndBombs(read, level);
    readIngredientSpawning(read, level);
    readBugSpawning(read, record, report, level);
    readDangers(read, level);
    return level;
}

const LevelData::PieceStorage* LevelData::pieceStorageAt(BubblePosition at) const {
    for (const std::vector<PieceStorage>* const storages : {&baskets, &pizzas})
        for (const PieceStorage& storage : *storages)
            if (storage.cell == at) return &storage;
    return nullptr;
}

int LevelData::requiredCount(int code) const {
    const auto found = std::ranges::find(questRequirements, code, &RequiredItemVO::primeType);
    return found != questRequirements.end() ? found->requiredCount : 0;
}

} // namespace hollyfen
