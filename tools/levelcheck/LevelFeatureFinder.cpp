#include "LevelFeatureFinder.h"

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

class LevelFeatureFinder {
public:
    void addLevel(int number, const LevelData& level) {
        levelNumber_ = number;
        std::set<int> pieces = codesOf(level.crysMap), targetPieces, targetObstacles;
        for (const LevelData::PieceChance& chance : level.elementsChances) pieces.insert(chance.pieceCode);
        for (const LevelData::PieceSupply& supply : level.ingredientSupplies) pieces.insert(supply.type);
        for (const auto& item : level.questRequirements) {
            targetPieces.insert(item.primeType);
            targetObstacles.insert(item.cellType);
        }
        for (const std::string type : levelTypes) addLevelFeature("type " + type, level.type == type);
        addLevelFeature("ground ", GroundInfo::all(), codesOf(level.groundMap));
        addLevelFeature("overlay ", OverlayInfo::all(), codesOf(level.cellMap));
        addLevelFeature("key ", EntranceOrExitInfo::all(), codesOf(level.keyMap));
        for (const PieceInfo& piece : PieceInfo::all())
            if (piece.hasTrait(PieceInfo::PLACEABLE_AT_START))
                addLevelFeature(fmt::format("piece {}", piece.name), pieces.contains(piece.code));
        addLevelFeature("mechanic supply of ingredients", !level.ingredientSupplies.empty());
        addLevelFeature("mechanic new bugs", level.spawnConfig.has_value());
        addLevelFeature("mechanic new cherry bombs", level.cherryBombsMax > 0);
        addLevelFeature("mechanic snowballs", level.throwSnowPeriod > 0 && level.throwSnowBalls > 0);
        addLevelFeature("mechanic sand worm", level.hasSandWorm != 0);
        addLevelFeature("mechanic own button on the map", level.hasHardLevelIcon == 1);
        for (const PieceInfo& piece : PieceInfo::all())
            if (piece.iconName && piece.isCountedAsTarget())
                addLevelFeature(fmt::format("target {}", piece.name), targetPieces.contains(piece.code));
        addLevelFeature("target ", ObstacleToRemove::all(), targetObstacles);
    }

    std::vector<LevelFeature> levelFeatures;

private:
    void addLevelFeature(const std::string& name, bool isThere) {
        auto kind = std::ranges::find(levelFeatures, name, &LevelFeature::name);
        if (kind == levelFeatures.end()) kind = levelFeatures.insert(kind, {name, {}});
        if (isThere && !std::ranges::count(kind->levels, levelNumber_)) kind->levels.push_back(levelNumber_);
    }
    void addLevelFeature(const std::string& group, const auto& table, const std::set<int>& codes) {
        for (const auto& row : table)
            if (row.code != 0) addLevelFeature(group + row.name, codes.contains(row.code)); // 0 means "nothing" in all tables
    }

    int levelNumber_ = 0;
};

} // namespace

std::vector<LevelFeature> findLevelFeatures(const rt::Value& levels) {
    LevelFeatureFinder census;
    for (const auto& [number, record] : levels.members())
        census.addLevel(std::stoi(number), LevelData::read(record, [](const std::string&, const std::string&) {}));
    return census.levelFeatures;
}

} // namespace levelcheck
