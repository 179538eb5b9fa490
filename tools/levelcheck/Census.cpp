#include "Census.h"

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <span>

namespace levelcheck {

using hollyfen::LevelData, hollyfen::PieceCode;

namespace {

struct Codes {
    const char* name;
    int first, last = first, step = 1;

    bool anyIn(const std::set<int>& codes) const {
        return std::ranges::any_of(codes,
                                   [this](int code) { return code >= first && code <= last && (code - first) % step == 0; });
    }
};

constexpr const char* types[] = {"move", "time", "ingrid", "boss"};
constexpr Codes grounds[] = {{"rich soil", 41}, {"glass", 11, 31, 10}, {"glass", 51}, {"glass on rich soil", 12, 52, 10}};
constexpr Codes overlays[] = {{"stone flower", 31, 33},
                              {"red flower", 35, 38},
                              {"leaves", 51, 53},
                              {"mushroom", 61, 65},
                              {"swamp", 71},
                              {"frog", 72},
                              {"web", 81},
                              {"spider", 82},
                              {"cloud", 101, 103}};
constexpr Codes keys[] = {{"entry of ingredients", 1}, {"entry of vegetables", 2}, {"gate", 3},    {"entry of pepperboxes", 4},
                          {"entry of flasks", 5},      {"entry of boxes", 6},      {"bug nest", 7}};
constexpr Codes cellTargets[] = {{"stone flower", 20}, {"red flower", 19}, {"cloud", 21},
                                 {"glass", 51},        {"swamp", 71},      {"web", 81}};

std::set<int> codesOf(const std::optional<LevelData::TileMap>& map) {
    std::set<int> codes;
    for (const auto& row : map.value_or(LevelData::TileMap())) codes.insert(row.begin(), row.end());
    return codes;
}

class Census {
public:
    void count(int number, const LevelData& level) {
        number_ = number;
        std::set<int> onField = codesOf(level.crysMap), askedPieces, askedCells;
        for (const LevelData::Chance& chance : level.elementsChances) onField.insert(chance.code);
        for (const LevelData::Supply& supply : level.ingredients) onField.insert(supply.type);
        for (const auto& item : level.questRequirements) {
            askedPieces.insert(item.primeType);
            askedCells.insert(item.cellType);
        }
        for (const std::string type : types) note("type " + type, level.type == type);
        note("ground ", grounds, codesOf(level.groundMap));
        note("overlay ", overlays, codesOf(level.cellMap));
        note("key ", keys, codesOf(level.keyMap));
        for (const PieceCode& piece : PieceCode::all())
            if (piece.is(PieceCode::PLACED)) note(fmt::format("piece {}", piece.name), onField.contains(piece.code));
        note("mechanic supply of ingredients", !level.ingredients.empty());
        note("mechanic new bugs", level.spawnConfig.has_value());
        note("mechanic new cherry bombs", level.cherryBombsMax > 0);
        note("mechanic snowballs", level.throwSnowPeriod > 0 && level.throwSnowBalls > 0);
        note("mechanic sand worm", level.hasSandWorm != 0);
        note("mechanic own button on the map", level.tobrel == 1);
        for (const PieceCode& piece : PieceCode::all())
            if (piece.icon && piece.hasCounter()) note(fmt::format("target {}", piece.name), askedPieces.contains(piece.code));
        note("target ", cellTargets, askedCells);
    }

    std::vector<Kind> kinds;

private:
    void note(const std::string& name, bool isThere) {
        auto kind = std::ranges::find(kinds, name, &Kind::name);
        if (kind == kinds.end()) kind = kinds.insert(kind, {name, {}});
        if (isThere && !std::ranges::count(kind->levels, number_)) kind->levels.push_back(number_);
    }
    void note(const std::string& group, std::span<const Codes> table, const std::set<int>& codes) {
        for (const Codes& row : table) note(group + row.name, row.anyIn(codes));
    }

    int number_ = 0;
};

} // namespace

std::vector<Kind> census(const rt::Value& levels) {
    Census census;
    for (const auto& [number, record] : levels.members())
        census.count(std::stoi(number), LevelData::read(record, [](const std::string&, const std::string&) {}));
    return census.kinds;
}

} // namespace levelcheck
