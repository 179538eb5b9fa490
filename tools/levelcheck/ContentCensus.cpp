#include "ContentCensus.h"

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

class ContentCensus {
public:
    void addLevel(int number, const LevelData& level) {
        levelNumber_ = number;
        std::set<int> pieces = codesOf(level.crysMap), targetPieces, targetObstacles;
        for (const LevelData::Chance& chance : level.elementsChances) pieces.insert(chance.pieceCode);
        for (const LevelData::PieceSupply& supply : level.ingredientSupplies) pieces.insert(supply.type);
        for (const auto& item : level.questRequirements) {
            targetPieces.insert(item.primeType);
            targetObstacles.insert(item.cellType);
        }
        for (const std::string type : levelTypes) addContentKind("type " + type, level.type == type);
        addContentKind("ground ", GroundCode::all(), codesOf(level.groundMap));
        addContentKind("overlay ", OverlayCode::all(), codesOf(level.cellMap));
        addContentKind("key ", EntryOrExitCode::all(), codesOf(level.keyMap));
        for (const PieceCode& piece : PieceCode::all())
            if (piece.hasTrait(PieceCode::PLACEABLE_AT_START))
                addContentKind(fmt::format("piece {}", piece.name), pieces.contains(piece.code));
        addContentKind("mechanic supply of ingredients", !level.ingredientSupplies.empty());
        addContentKind("mechanic new bugs", level.spawnConfig.has_value());
        addContentKind("mechanic new cherry bombs", level.cherryBombsMax > 0);
        addContentKind("mechanic snowballs", level.throwSnowPeriod > 0 && level.throwSnowBalls > 0);
        addContentKind("mechanic sand worm", level.hasSandWorm != 0);
        addContentKind("mechanic own button on the map", level.hasHardLevelIcon == 1);
        for (const PieceCode& piece : PieceCode::all())
            if (piece.iconName && piece.isCountedAsTarget())
                addContentKind(fmt::format("target {}", piece.name), targetPieces.contains(piece.code));
        addContentKind("target ", CellTarget::all(), targetObstacles);
    }

    std::vector<ContentKind> contentKinds;

private:
    void addContentKind(const std::string& name, bool isThere) {
        auto kind = std::ranges::find(contentKinds, name, &ContentKind::name);
        if (kind == contentKinds.end()) kind = contentKinds.insert(kind, {name, {}});
        if (isThere && !std::ranges::count(kind->levels, levelNumber_)) kind->levels.push_back(levelNumber_);
    }
    void addContentKind(const std::string& group, const auto& table, const std::set<int>& codes) {
        for (const auto& row : table)
            if (row.code != 0) addContentKind(group + row.name, codes.contains(row.code)); // 0 means "nothing" in all tables
    }

    int levelNumber_ = 0;
};

} // namespace

std::vector<ContentKind> findContentKinds(const rt::Value& levels) {
    ContentCensus census;
    for (const auto& [number, record] : levels.members())
        census.addLevel(std::stoi(number), LevelData::read(record, [](const std::string&, const std::string&) {}));
    return census.contentKinds;
}

} // namespace levelcheck
