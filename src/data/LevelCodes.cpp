#include "data/LevelCodes.h"

#include "data/CellGroundType.h"
#include "data/CellType.h"
#include "data/KeyCellType.h"

#include <algorithm>
#include <vector>

namespace hollyfen {

namespace {

using Ground = CellGroundType;
constexpr GroundInfo groundTypes[] = {
    {Ground::CLOSE, "no cell"},
    {Ground::OPEN, "soil"},
    {Ground::RICH, "rich soil"},
    {Ground::GLASS_1_1, "glass", 1, Ground::GLASS_2_1, ObstacleToRemove::GLASS},
    {Ground::GLASS_2_1, "glass", 2, Ground::GLASS_3_1, ObstacleToRemove::GLASS},
    {Ground::GLASS_3_1, "glass", 3, Ground::GLASS_4_1, ObstacleToRemove::GLASS},
    {Ground::GLASS_4_1, "glass", 4, Ground::OPEN, ObstacleToRemove::GLASS},
    {Ground::GLASS_1_2, "glass on rich soil", 1, Ground::GLASS_2_2, ObstacleToRemove::GLASS},
    {Ground::GLASS_2_2, "glass on rich soil", 2, Ground::GLASS_3_2, ObstacleToRemove::GLASS},
    {Ground::GLASS_3_2, "glass on rich soil", 3, Ground::GLASS_4_2, ObstacleToRemove::GLASS},
    {Ground::GLASS_4_2, "glass on rich soil", 4, Ground::RICH, ObstacleToRemove::GLASS},
};

constexpr unsigned fillsCell = OverlayInfo::FILLS_CELL, breakable = OverlayInfo::BREAKABLE;
constexpr OverlayInfo overlayTypes[] = {
    {CellType::BLANK, "nothing"},
    {CellType::FLOWER_1, "stone flower", fillsCell | breakable, CellType::FLOWER_2, ObstacleToRemove::FLOWER},
    {CellType::FLOWER_2, "stone flower", fillsCell | breakable, CellType::FLOWER_3, ObstacleToRemove::FLOWER},
    {CellType::FLOWER_3, "stone flower", fillsCell | breakable, CellType::BLANK, ObstacleToRemove::FLOWER},
    {CellType::FLOWER_RED_1, "red flower", fillsCell | breakable, CellType::FLOWER_RED_2, ObstacleToRemove::FLOWER_RED},
    {CellType::FLOWER_RED_2, "red flower", fillsCell | breakable, CellType::FLOWER_RED_3, ObstacleToRemove::FLOWER_RED},
    {CellType::FLOWER_RED_3, "red flower", fillsCell | breakable, CellType::FLOWER_RED_4, ObstacleToRemove::FLOWER_RED},
    {CellType::FLOWER_RED_4, "red flower", fillsCell | breakable, CellType::BLANK, ObstacleToRemove::FLOWER_RED},
    {CellType::LEAVES_1, "leaves", breakable, CellType::LEAVES_2},
    {CellType::LEAVES_2, "leaves", breakable, CellType::LEAVES_3},
    {CellType::LEAVES_3, "leaves", breakable, CellType::BLANK},
    {CellType::MUSHROOM_1, "mushroom", fillsCell, CellType::MUSHROOM_2},
    {CellType::MUSHROOM_2, "mushroom", fillsCell, CellType::MUSHROOM_3},
    {CellType::MUSHROOM_3, "mushroom", fillsCell, CellType::MUSHROOM_4},
    {CellType::MUSHROOM_4, "mushroom", fillsCell, CellType::MUSHROOM_5},
    {CellType::MUSHROOM_5, "mushroom", fillsCell, CellType::MUSHROOM_5},
    {CellType::SWAMP, "swamp", breakable, CellType::BLANK, ObstacleToRemove::SWAMP},
    {CellType::SWAMP_GENERATOR, "frog", fillsCell, CellType::BLANK, 0, CellType::SWAMP},
    {CellType::SPIDER_WEB, "web", 0, CellType::BLANK, ObstacleToRemove::WEB},
    {CellType::SPIDER, "spider", fillsCell, CellType::SPIDER, 0, CellType::SPIDER_WEB},
    {CellType::CLOUD_1, "cloud", fillsCell | breakable, CellType::CLOUD_2, ObstacleToRemove::CLOUD},
    {CellType::CLOUD_2, "cloud", fillsCell | breakable, CellType::CLOUD_3, ObstacleToRemove::CLOUD},
    {CellType::CLOUD_3, "cloud", fillsCell | breakable, CellType::BLANK, ObstacleToRemove::CLOUD},
};

using EntryOrExit = KeyCellType;
constexpr EntranceOrExitInfo entrancesAndExits[] = {
    {EntryOrExit::DROP_INGREDIENTS, "entry of ingredients"},
    {EntryOrExit::DROP_ELEMENTS, "entry of vegetables"},
    {EntryOrExit::COLLECT_INGREDIENTS, "gate"},
    {EntryOrExit::DROP_PEPPERBOXES, "entry of pepperboxes"},
    {EntryOrExit::DROP_FLASKS, "entry of flasks"},
    {EntryOrExit::DROP_BOXES, "entry of boxes"},
    {EntryOrExit::SPAWN_BUG, "bug nest"},
};

constexpr ObstacleToRemove obstaclesToRemove[] = {
    {ObstacleToRemove::FLOWER_RED, "red flower", "flowerRed_4_idle"},
    {ObstacleToRemove::FLOWER, "stone flower", "flower_3_idle"},
    {ObstacleToRemove::CLOUD, "cloud", "icon_cloud"},
    {ObstacleToRemove::GLASS, "glass", "icon_glass"},
    {ObstacleToRemove::SWAMP, "swamp", "icon_swamp"},
    {ObstacleToRemove::WEB, "web", "icon_web"},
};

constexpr unsigned placeableAtStart = PieceInfo::PLACEABLE_AT_START, ingredient = placeableAtStart | PieceInfo::INGREDIENT,
                   collectsPieces = placeableAtStart | PieceInfo::COLLECTS_PIECES, coversFourCells = PieceInfo::COVERS_FOUR_CELLS,
                   fitsInBasket = PieceInfo::FITS_IN_BASKET, canCountMultipleTimes = PieceInfo::CAN_COUNT_MULTIPLE_TIMES,
                   matchable = PieceInfo::MATCHABLE, hasHitPoints = PieceInfo::HAS_HIT_POINTS,
                   explodesWhenMatched = PieceInfo::EXPLODES_WHEN_MATCHED;
constexpr int wormStage1 = BallSubtype::WORM_TRANFORM_1, wormStage2 = BallSubtype::WORM_TRANFORM_2;
constexpr int wormStage3 = 603; // in a level file, this code places a butterfly on the field
constexpr PieceInfo nonVegetablePieces[] = {
    {BallType::PEPPERBOX, "pepperbox", ingredient, "pepperbox"},
    {BallType::WORM, "butterfly", matchable | fitsInBasket, "worm_3_icon"},
    {BallType::SAND_WORM_HOLE, "sand worm's hole", placeableAtStart},
    {BallType::SNAIL, "snail", placeableAtStart | hasHitPoints, "icon_snail"},
    {BallType::GOO, "goo", placeableAtStart | hasHitPoints, "icon_goo"},
    {.code = wormStage1, .name = "worm", .traits = placeableAtStart | matchable | canCountMultipleTimes, .subtype = wormStage1},
    {.code = wormStage2, .name = "worm", .traits = placeableAtStart | matchable | canCountMultipleTimes, .subtype = wormStage2},
    {wormStage3, "worm", placeableAtStart | matchable, "worm_3_icon", BallType::WORM, BallType::WORM,
     BallSubtype::WORM_TRANFORM_3},
    {BallType::BASKET, "basket", collectsPieces | coversFourCells, "basket_icon"},
    {BallType::MINI_BASKET, "mini basket", collectsPieces, "miniBasket_icon"},
    {BallType::CAULDRON, "cauldron", collectsPieces | coversFourCells, "icon_cauldron"},
    {BallType::PIZZA, "pizza", collectsPieces | coversFourCells, "icon_pizza"},
    {BallType::FLASK_GREEN, "green flask", ingredient, "flask_normal_green"},
    {BallType::FLASK_RED, "red flask", ingredient, "flask_normal_red"},
    {BallType::SHIVERS_GREEN, "green shivers", canCountMultipleTimes, "flask_bang_green"},
    {BallType::SHIVERS_RED, "red shivers", canCountMultipleTimes, "flask_bang_red"},
    {BallType::BOX_PEPPER, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_WATERMELON, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_PUMPKIN, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_TOMATO, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_AUBERGINE, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_MELON, "box", ingredient | canCountMultipleTimes},
    {BallType::BOX_SUPER, "super box", ingredient | canCountMultipleTimes},
    {BallType::BOX_GOOD, "good box", ingredient | canCountMultipleTimes},
    {BallType::BOX_BAD, "bad box", ingredient | canCountMultipleTimes},
};

// A variant of each of the six vegetables, such as a plain vegetable, an L bomb or a cherry bomb.
struct VegetableVariant {
    int codeOffset; // difference between the codes of this variant and of the plain vegetable
    const char* name;
    int subtype;
    unsigned traits = 0;
    // Code of the level target for which a collected piece counts. 0: the piece counts as a plain vegetable.
    int targetCodeOverride = 0;
    // Name of the picture in the icon atlas. Null: the piece has the plain vegetable's icon.
    const char* iconName = nullptr;
};
constexpr VegetableVariant vegetableVariants[] = {
    {0, "vegetable", BallSubtype::DEFAULT, fitsInBasket | canCountMultipleTimes},
    {20, "L bomb", BallSubtype::L_BOMB, explodesWhenMatched},
    {40, "T bomb", BallSubtype::T_BOMB, explodesWhenMatched},
    {60, "super vegetable", BallSubtype::SUPERBOMB, explodesWhenMatched},
    {80, "cherry bomb", BallSubtype::CHERRY_BOMB},
    {90, "bug", BallSubtype::BUG_BALL, 0, BallType::BUG_PEPPER, "icon_bug"},
};
constexpr const char* vegetableIcons[] = {"Crystal_1_icon", "Crystal_2_icon", "Crystal_3_icon",
                                          "Crystal_4_icon", "Crystal_5_icon", "Crystal_6_icon"};

// Describes all pieces that a level file can contain. The level file refers to each piece by a number, its code. For example, the
// six plain vegetables have the codes 1 to 6, and the same vegetables as L bombs have the codes 21 to 26.
std::vector<PieceInfo> listPieces() {
    // Traits are flags that say what a piece can do. These two mean that a vegetable can be on the field when the level starts,
    // and that the player can match it with others.
    constexpr unsigned traitsOfAllVegetables = placeableAtStart | matchable;

    // Add all variants of the six vegetables. For example, the second variant is the L bomb.
    std::vector<PieceInfo> pieces;
    for (const VegetableVariant& variant : vegetableVariants)
        for (int vegetable = BallType::PEPPER; vegetable <= BallType::MELON; ++vegetable)
            pieces.push_back({.code = variant.codeOffset + vegetable,
                              .name = variant.name,
                              .traits = traitsOfAllVegetables | variant.traits,
                              .iconName = variant.iconName ? variant.iconName : vegetableIcons[vegetable - 1],
                              // If the player must collect tomatoes, each variant counts, for example a tomato as an L bomb. The
                              // only exception: a tomato with a bug counts as a bug.
                              .levelTargetCode = variant.targetCodeOverride ? variant.targetCodeOverride : vegetable,
                              .type = vegetable,
                              .subtype = variant.subtype});

    // Add everything that is not a vegetable, such as baskets and snails.
    pieces.insert(pieces.end(), std::begin(nonVegetablePieces), std::end(nonVegetablePieces));
    return pieces;
}

template <class Row, class Table>
const Row* findByCode(const Table& table, int code) {
    const auto row = std::ranges::find(table, code, &Row::code);
    return row == std::end(table) ? nullptr : &*row;
}

} // namespace

const GroundInfo* GroundInfo::find(int code) { return findByCode<GroundInfo>(groundTypes, code); }
std::span<const GroundInfo> GroundInfo::all() { return groundTypes; }
const OverlayInfo* OverlayInfo::find(int code) { return findByCode<OverlayInfo>(overlayTypes, code); }
std::span<const OverlayInfo> OverlayInfo::all() { return overlayTypes; }
const EntranceOrExitInfo* EntranceOrExitInfo::find(int code) { return findByCode<EntranceOrExitInfo>(entrancesAndExits, code); }
std::span<const EntranceOrExitInfo> EntranceOrExitInfo::all() { return entrancesAndExits; }
const ObstacleToRemove* ObstacleToRemove::find(int code) { return findByCode<ObstacleToRemove>(obstaclesToRemove, code); }
std::span<const ObstacleToRemove> ObstacleToRemove::all() { return obstaclesToRemove; }

// Returns the descriptions of all pieces that a level file can contain. The list is created in the first call.
std::span<const PieceInfo> PieceInfo::all() {
    static const std::vector<PieceInfo> pieces = listPieces();
    return pieces;
}
const PieceInfo* PieceInfo::find(int code) { return findByCode<PieceInfo>(all(), code); }

bool PieceInfo::hasTrait(int code, Traits trait) {
    const PieceInfo* const piece = find(code);
    return piece && piece->hasTrait(trait);
}

} // namespace hollyfen
