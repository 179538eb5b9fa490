#include "data/LevelData.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <span>

namespace hollyfen {

namespace {

constexpr int fieldSize = 8;

constexpr int groundCodes[] = {0, 1, 41, 11, 21, 31, 51, 12, 22, 32, 52};
constexpr int overlayCodes[] = {0, 31, 32, 33, 35, 36, 37, 38, 51, 52, 53, 61, 62, 63, 64, 65, 71, 72, 81, 82, 101, 102, 103};
constexpr int keyCodes[] = {0, 1, 2, 3, 4, 5, 6, 7};
constexpr int pieceCodes[] = {0,   1,   2,   3,   4,   5,   6,   8,   21,  22,  23,  24,  25,  26,  33,  41,  42,  43,  44, 45,
                              46,  61,  62,  63,  64,  65,  66,  81,  82,  83,  84,  85,  86,  91,  92,  93,  94,  95,  96, 500,
                              501, 601, 602, 603, 700, 705, 710, 720, 800, 801, 901, 902, 903, 904, 905, 906, 907, 908, 909};
constexpr int stepCodes[] = {0, 1, 2, 3, 4};
constexpr int overlaysOverPieces[] = {0, 51, 52, 53, 71, 81}; // the others fill their cell
constexpr int largeStorages[] = {700, 710, 720};              // two by two cells
constexpr int spider = 82, snail = 500;
constexpr int storedPieces[] = {1, 2, 3, 4, 5, 6, 10};
constexpr int ingredientCodes[] = {8, 800, 801, 901, 902, 903, 904, 905, 906, 907, 908, 909};
constexpr int cellTargets[] = {19, 20, 21, 51, 71, 81};
// Targets that are counted without such a piece lying in a level file: the butterfly, and broken flasks.
constexpr int countedOnly[] = {10, 802, 803};
constexpr std::string_view types[] = {"move", "boss", "time", "ingrid"};

bool contains(std::span<const int> codes, int code) { return std::ranges::find(codes, code) != codes.end(); }

std::optional<int> wholeNumber(std::string_view text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

bool isTargetKey(std::string_view key) {
    if (key.starts_with('c')) {
        const auto code = wholeNumber(key.substr(1));
        return code && contains(cellTargets, *code);
    }
    const auto code = wholeNumber(key);
    return code && *code != 0 && (contains(pieceCodes, *code) || contains(countedOnly, *code));
}

bool isCellKey(std::string_view key) {
    return key.size() == 2 && key[0] >= '0' && key[0] < '0' + fieldSize && key[1] >= '0' && key[1] < '0' + fieldSize;
}

// Takes what is sound from one record and reports the rest by key.
class Reader {
public:
    Reader(const rt::Value& record, const LevelData::Report& report) : record_(record), report_(report) {}

    int integer(const char* key, int fallback = 0) const { return int(number(key, fallback)); }

    double number(const char* key, double fallback = 0) const {
        const rt::Value value = record_[key];
        if (!value.exists()) return fallback;
        if (value.number(-1) >= 0) return value.number();
        report_(key, "is no number from 0 on");
        return fallback;
    }

    std::optional<LevelData::TileMap> map(const char* key, std::span<const int> codes) const {
        const rt::Value rows = record_[key];
        if (!rows.exists()) return {};
        const auto isRow = [](const rt::Value& row) { return row.isList() && row.size() == fieldSize; };
        if (!rows.isList() || rows.size() != fieldSize || !std::ranges::all_of(rows.items(), isRow))
            report_(key, "is not 8 by 8");
        LevelData::TileMap map = LevelData::createTileMap(rows);
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                int& code = map[std::size_t(row)][std::size_t(column)];
                if (contains(codes, code)) continue;
                report_(key, fmt::format("row {}, column {}: unknown code {}", row, column, code));
                code = 0;
            }
        return map;
    }

    // The entries of a record that pass both tests; absent when the level has no such record.
    template <class KeyTest, class ValueTest>
    rt::Value entries(const char* key, KeyTest keyFits, ValueTest valueFits) const {
        const rt::Value all = record_[key];
        if (!all.exists() || (all.isList() && all.empty())) return {}; // an empty record may have been written as a list
        if (!all.isRecord()) {
            report_(key, "is no record");
            return {};
        }
        rt::Value sound = rt::Value::record();
        for (const auto& [name, value] : all.members()) {
            if (!keyFits(name))
                report_(key, fmt::format("\"{}\" is no key of it", name));
            else if (!valueFits(value))
                report_(key, fmt::format("\"{}\" has a wrong value", name));
            else
                sound.set(name, value);
        }
        return sound;
    }

    // Entries by row, then column, that describe something lying in that cell.
    template <class Test>
    rt::Value placed(const char* key, rt::Value entries, Test isThere) const {
        rt::Value sound = entries.exists() ? rt::Value::record() : rt::Value();
        for (const auto& [place, value] : entries.members()) {
            if (isThere(place[0] - '0', place[1] - '0'))
                sound.set(place, value);
            else
                report_(key, fmt::format("\"{}\": nothing of that kind is there", place));
        }
        return sound;
    }

private:
    const rt::Value& record_;
    const LevelData::Report& report_;
};

bool isAmount(const rt::Value& value) { return value.integer() > 0; }

// Piece code to required count, as storages write it. A cauldron adds its charges.
bool isStorage(const rt::Value& value) {
    return value.isRecord() && std::ranges::all_of(value.members(), [](const auto& entry) {
               return isAmount(entry.second) &&
                      (entry.first == "charges" || contains(storedPieces, wholeNumber(entry.first).value_or(0)));
           });
}

// Eight sectors, as a list or by number.
bool isPizza(const rt::Value& value) {
    for (std::size_t sector = 0; sector < 8; ++sector)
        if (!isStorage(value.isList() ? value[sector] : value[std::string_view(std::to_string(sector))])) return false;
    return value.size() == 8;
}

// Whether it turns, its period in moves, and where it looks, in degrees.
bool isSpider(const rt::Value& value) {
    const int direction = value[2].integer(-1);
    return value.size() == 3 && isAmount(value[1]) && direction >= 0 && direction < 360 && direction % 45 == 0;
}

std::vector<int> readScoreTargets(const rt::Value& record, const LevelData::Report& report) {
    const rt::Value list = record["scoreTargets"];
    std::vector<int> targets;
    for (const rt::Value& target : list.items()) targets.push_back(target.integer());
    if (targets.size() == 3 && targets[0] > 0 && std::ranges::is_sorted(targets)) return targets;
    report("scoreTargets", "needs three rising scores");
    return {100, 150, 200};
}

void readTutorial(const Reader& read, const rt::Value& record, LevelData& level) {
    for (int step = 0; step < LevelData::TUTORIAL_STEPS; ++step) {
        const std::size_t i = std::size_t(step);
        level.suggestCord_step[i] = read.map(fmt::format("suggestCord_step{}", step + 1).c_str(), stepCodes);
        const rt::Value text = record[std::string_view(fmt::format("helper_step{}_text", step + 1))];
        if (text.isText()) level.helper_step_text[i] = text.text();
    }
    const auto isStep = [](std::string_view key) { return key.size() == 1 && key[0] >= '1' && key[0] <= '4'; };
    level.helper_elementsGUI = read.entries("helper_elementsGUI", isStep, [](const rt::Value& names) {
        return names.isRecord() || (names.isList() && names.empty());
    });
    level.helper_cat =
        read.entries("helper_cat", isStep, [](const rt::Value& corner) { return contains(stepCodes, corner.integer(-1)); });
}

// Leaves out preset pieces that have no room. What lies on a cell of a large storage gives way to it.
void clearPieces(const LevelData::Report& report, LevelData& level) {
    if (!level.crysMap) return;
    const auto holdsPiece = [&level](int row, int column) {
        return row < fieldSize && column < fieldSize && level.groundMap[std::size_t(row)][std::size_t(column)] != 0 &&
               contains(overlaysOverPieces, level.cellMap[std::size_t(row)][std::size_t(column)]);
    };
    const auto leaveOut = [&](int row, int column, const char* reason) {
        int& piece = (*level.crysMap)[std::size_t(row)][std::size_t(column)];
        if (piece != 0) report("crysMap", fmt::format("row {}, column {}: {}", row, column, reason));
        piece = 0;
    };
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column) {
            if (!holdsPiece(row, column)) leaveOut(row, column, "no piece can lie there");
            if (!contains(largeStorages, (*level.crysMap)[std::size_t(row)][std::size_t(column)])) continue;
            if (!holdsPiece(row, column + 1) || !holdsPiece(row + 1, column) || !holdsPiece(row + 1, column + 1)) {
                leaveOut(row, column, "the storage needs two by two cells");
                continue;
            }
            for (const auto& [down, right] : {std::pair{0, 1}, {1, 0}, {1, 1}})
                leaveOut(row + down, column + right, "a storage lies there");
        }
}

void readMechanics(const Reader& read, const LevelData::Report& report, LevelData& level) {
    const auto isRecord = [](const rt::Value& value) { return value.isRecord(); };
    level.baskets = read.entries("baskets", isCellKey, isStorage);
    level.pizza = read.entries("pizza", isCellKey, isPizza);
    level.spiders = read.placed("spiders", read.entries("spiders", isCellKey, isSpider), [&level](int row, int column) {
        return level.cellMap[std::size_t(row)][std::size_t(column)] == spider;
    });
    level.snails = read.placed("snails", read.entries("snails", isCellKey, isAmount), [&level](int row, int column) {
        return level.crysMap && (*level.crysMap)[std::size_t(row)][std::size_t(column)] == snail;
    });
    level.cherryBombs = read.entries("cherryBombs", isCellKey, isAmount);
    level.ingredients = read.entries(
        "ingredients", [](std::string_view key) { return contains(ingredientCodes, wholeNumber(key).value_or(0)); }, isRecord);
    level.spawnConfig = read.entries(
        "spawnConfig", [](std::string_view key) { return key == "91"; }, isRecord);
    if (level.spawnConfig.exists() && level.spawnConfig.empty()) {
        report("spawnConfig", "needs the entry \"91\"");
        level.spawnConfig = {};
    }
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
    const Reader read(record, report);
    LevelData level;
    level.level = record["id"].integer();
    level.type = record["type"].text();
    if (std::ranges::find(types, level.type) == std::end(types)) {
        report("type", fmt::format("unknown type \"{}\"", level.type));
        level.type = types[0];
    }
    level.maxMoves = read.integer("moveLimit");
    level.timeLimit = read.integer("timeLimit");
    level.scoreTargets = readScoreTargets(record, report);
    level.tobrel = read.integer("tobrel");

    const auto isPiece = [](std::string_view key) {
        return wholeNumber(key).value_or(0) != 0 && contains(pieceCodes, *wholeNumber(key));
    };
    const auto isWeight = [](const rt::Value& value) { return value.number(-1) >= 0; };
    const rt::Value chances = read.entries("elementsChances", isPiece, isWeight);
    for (const auto& [code, weight] : chances.members()) level.elementsChances.push_back({*wholeNumber(code), weight.number()});
    const rt::Value requirements = read.entries("questRequirements", isTargetKey, isAmount);
    for (const auto& [target, count] : requirements.members()) level.questRequirements.emplace_back(target, count.integer());

    if (!record["groundMap"].exists()) report("groundMap", "is missing");
    level.groundMap = read.map("groundMap", groundCodes).value_or(createTileMap({}));
    level.cellMap = read.map("cellMap", overlayCodes).value_or(createTileMap({}));
    level.keyMap = read.map("keyMap", keyCodes);
    level.crysMap = read.map("crysMap", pieceCodes);
    clearPieces(report, level);
    readTutorial(read, record, level);
    readMechanics(read, report, level);
    return level;
}

} // namespace hollyfen
