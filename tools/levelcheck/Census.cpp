#include "Census.h"

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace levelcheck {

namespace {

using namespace hollyfen;

constexpr const char* levelTypes[] = {"move", "time", "ingrid", "boss"};

std::set<int> codesOf(const std::optional<LevelData::TileMap>& map) {
    std::set<int> codes;
    for (const auto& row : map.value_or(LevelData::TileMap())) codes.insert(row.begin(), row.end());
    return codes;
}

class Census {
public:
    void addLevel(int number, const LevelData& level) {
        levelNumber_ = number;
        std::set<int> pieces = codesOf(level.crysMap), targetPieces, targetObstacles;
        for (const LevelData::Chance& chance : level.elementsChances) pieces.insert(chance.code);
        for (const LevelData::Supply& supply : level.ingredients) pieces.insert(supply.type);
        for (const auto& item : level.questRequirements) {
            targetPieces.insert(item.primeType);
            targetObstacles.insert(item.cellType);
        }
        for (const std::string type : levelTypes) addKind("type " + type, level.type == type);
        addKind("ground ", GroundCode::all(), codesOf(level.groundMap));
        addKind("overlay ", OverlayCode::all(), codesOf(level.cellMap));
        addKind("key ", KeyCellCode::all(), codesOf(level.keyMap));
        for (const PieceCode& piece : PieceCode::all())
            if (piece.hasTrait(PieceCode::PLACEABLE)) addKind(fmt::format("piece {}", piece.name), pieces.contains(piece.code));
        addKind("mechanic supply of ingredients", !level.ingredients.empty());
        addKind("mechanic new bugs", level.spawnConfig.has_value());
        addKind("mechanic new cherry bombs", level.cherryBombsMax > 0);
        addKind("mechanic snowballs", level.throwSnowPeriod > 0 && level.throwSnowBalls > 0);
        addKind("mechanic sand worm", level.hasSandWorm != 0);
        addKind("mechanic own button on the map", level.hasHardLevelIcon == 1);
        for (const PieceCode& piece : PieceCode::all())
            if (piece.iconName && piece.isCountedAsTarget())
                addKind(fmt::format("target {}", piece.name), targetPieces.contains(piece.code));
        addKind("target ", CellTarget::all(), targetObstacles);
    }

    std::vector<Kind> kinds;

private:
    void addKind(const std::string& name, bool isThere) {
        auto kind = std::ranges::find(kinds, name, &Kind::name);
        if (kind == kinds.end()) kind = kinds.insert(kind, {name, {}});
        if (isThere && !std::ranges::count(kind->levels, levelNumber_)) kind->levels.push_back(levelNumber_);
    }
    void addKind(const std::string& group, const auto& table, const std::set<int>& codes) {
        for (const auto& row : table)
            if (row.code != 0) addKind(group + row.name, codes.contains(row.code)); // 0 means "nothing" in all tables
    }

    int levelNumber_ = 0;
};

} // namespace

std::vector<Kind> kindsWithLevels(const rt::Value& levels) {
    Census census;
    for (const auto& [number, record] : levels.members())
        census.addLevel(std::stoi(number), LevelData::read(record, [](const std::string&, const std::string&) {}));
    return census.kinds;
}

} // namespace levelcheck
