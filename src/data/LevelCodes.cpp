#include "data/LevelCodes.h"

#include "data/CellGroundType.h"
#include "data/CellType.h"
#include "data/KeyCellType.h"

#include <algorithm>
#include <vector>

namespace hollyfen {

namespace {

using Ground = CellGroundType;
constexpr GroundCode groundCodes[] = {
    {Ground::CLOSE, "no cell"},
    {Ground::OPEN, "soil"},
    {Ground::RICH, "rich soil"},
    {Ground::GLASS_1_1, "glass", 1, Ground::GLASS_2_1, CellTarget::GLASS},
    {Ground::GLASS_2_1, "glass", 2, Ground::GLASS_3_1, CellTarget::GLASS},
    {Ground::GLASS_3_1, "glass", 3, Ground::GLASS_4_1, CellTarget::GLASS},
    {Ground::GLASS_4_1, "glass", 4, Ground::OPEN, CellTarget::GLASS},
    {Ground::GLASS_1_2, "glass on rich soil", 1, Ground::GLASS_2_2, CellTarget::GLASS},
    {Ground::GLASS_2_2, "glass on rich soil", 2, Ground::GLASS_3_2, CellTarget::GLASS},
    {Ground::GLASS_3_2, "glass on rich soil", 3, Ground::GLASS_4_2, CellTarget::GLASS},
    {Ground::GLASS_4_2, "glass on rich soil", 4, Ground::RICH, CellTarget::GLASS},
};

constexpr unsigned fillsCell = OverlayCode::FILLS_CELL, breakable = OverlayCode::BREAKABLE;
constexpr OverlayCode overlayCodes[] = {
    {CellType::BLANK, "nothing"},
    {CellType::FLOWER_1, "stone flower", fillsCell | breakable, CellType::FLOWER_2, CellTarget::FLOWER},
    {CellType::FLOWER_2, "stone flower", fillsCell | breakable, CellType::FLOWER_3, CellTarget::FLOWER},
    {CellType::FLOWER_3, "stone flower", fillsCell | breakable, CellType::BLANK, CellTarget::FLOWER},
    {CellType::FLOWER_RED_1, "red flower", fillsCell | breakable, CellType::FLOWER_RED_2, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_2, "red flower", fillsCell | breakable, CellType::FLOWER_RED_3, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_3, "red flower", fillsCell | breakable, CellType::FLOWER_RED_4, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_4, "red flower", fillsCell | breakable, CellType::BLANK, CellTarget::FLOWER_RED},
    {CellType::LEAVES_1, "leaves", breakable, CellType::LEAVES_2},
    {CellType::LEAVES_2, "leaves", breakable, CellType::LEAVES_3},
    {CellType::LEAVES_3, "leaves", breakable, CellType::BLANK},
    {CellType::MUSHROOM_1, "mushroom", fillsCell, CellType::MUSHROOM_2},
    {CellType::MUSHROOM_2, "mushroom", fillsCell, CellType::MUSHROOM_3},
    {CellType::MUSHROOM_3, "mushroom", fillsCell, CellType::MUSHROOM_4},
    {CellType::MUSHROOM_4, "mushroom", fillsCell, CellType::MUSHROOM_5},
    {CellType::MUSHROOM_5, "mushroom", fillsCell, CellType::MUSHROOM_5},
    {CellType::SWAMP, "swamp", breakable, CellType::BLANK, CellTarget::SWAMP},
    {CellType::SWAMP_GENERATOR, "frog", fillsCell, CellType::BLANK, 0, CellType::SWAMP},
    {CellType::SPIDER_WEB, "web", 0, CellType::BLANK, CellTarget::WEB},
    {CellType::SPIDER, "spider", fillsCell, CellType::SPIDER, 0, CellType::SPIDER_WEB},
    {CellType::CLOUD_1, "cloud", fillsCell | breakable, CellType::CLOUD_2, CellTarget::CLOUD},
    {CellType::CLOUD_2, "cloud", fillsCell | breakable, CellType::CLOUD_3, CellTarget::CLOUD},
    {CellType::CLOUD_3, "cloud", fillsCell | breakable, CellType::BLANK, CellTarget::CLOUD},
};

using EntryOrExit = KeyCellType;
constexpr EntryOrExitCode entryAndExitCodes[] = {
    {EntryOrExit::DROP_INGREDIENTS, "entry of ingredients"},
    {EntryOrExit::DROP_ELEMENTS, "entry of vegetables"},
    {EntryOrExit::COLLECT_INGREDIENTS, "gate"},
    {EntryOrExit::DROP_PEPPERBOXES, "entry of pepperboxes"},
    {EntryOrExit::DROP_FLASKS, "entry of flasks"},
    {EntryOrExit::DROP_BOXES, "entry of boxes"},
    {EntryOrExit::SPAWN_BUG, "bug nest"},
};

constexpr CellTarget cellTargets[] = {
    {CellTarget::FLOWER_RED, "red flower", "flowerRed_4_idle"},
    {CellTarget::FLOWER, "stone flower", "flower_3_idle"},
    {CellTarget::CLOUD, "cloud", "icon_cloud"},
    {CellTarget::GLASS, "glass", "icon_glass"},
    {CellTarget::SWAMP, "swamp", "icon_swamp"},
    {CellTarget::WEB, "web", "icon_web"},
};

constexpr unsigned placeableAtStart = PieceCode::PLACEABLE_AT_START, ingredient = placeableAtStart | PieceCode::INGREDIENT,
                   pieceStorage = placeableAtStart | PieceCode::COLLECTS_PIECES, coversFourCells = PieceCode::COVERS_FOUR_CELLS,
                   storable = PieceCode::STORABLE, canCountAsSeveral = PieceCode::CAN_COUNT_AS_SEVERAL,
                   matchable = PieceCode::MATCHABLE, hasHitPoints = PieceCode::HAS_HIT_POINTS,
                   explodesWhenMatched = PieceCode::EXPLODES_WHEN_MATCHED;
constexpr int worm = BallSubtype::WORM_TRANFORM_1, chrysalis = BallSubtype::WORM_TRANFORM_2;
constexpr int presetButterflyCode = 603; // in a level file, this code places a butterfly on the field
constexpr PieceCode nonVegetablePieces[] = {
    {BallType::PEPPERBOX, "pepperbox", ingredient, "pepperbox"},
    {BallType::WORM, "butterfly", matchable | storable, "worm_3_icon"},
    {BallType::SAND_WORM_HOLE, "sand worm's hole", placeableAtStart},
    {BallType::SNAIL, "snail", placeableAtStart | hasHitPoints, "icon_snail"},
    {BallType::GOO, "goo", placeableAtStart | hasHitPoints, "icon_goo"},
    {.code = worm, .name = "worm", .traits = placeableAtStart | matchable | canCountAsSeveral, .subtype = worm},
    {.code = chrysalis, .name = "worm", .traits = placeableAtStart | matchable | canCountAsSeveral, .subtype = chrysalis},
    {presetButterflyCode, "worm", placeableAtStart | matchable, "worm_3_icon", BallType::WORM, BallType::WORM,
     BallSubtype::WORM_TRANFORM_3},
    {BallType::BASKET, "basket", pieceStorage | coversFourCells, "basket_icon"},
    {BallType::MINI_BASKET, "mini basket", pieceStorage, "miniBasket_icon"},
    {BallType::CAULDRON, "cauldron", pieceStorage | coversFourCells, "icon_cauldron"},
    {BallType::PIZZA, "pizza", pieceStorage | coversFourCells, "icon_pizza"},
    {BallType::FLASK_GREEN, "green flask", ingredient, "flask_normal_green"},
    {BallType::FLASK_RED, "red flask", ingredient, "flask_normal_red"},
    {BallType::SHIVERS_GREEN, "green shivers", canCountAsSeveral, "flask_bang_green"},
    {BallType::SHIVERS_RED, "red shivers", canCountAsSeveral, "flask_bang_red"},
    {BallType::BOX_PEPPER, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_WATERMELON, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_PUMPKIN, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_TOMATO, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_AUBERGINE, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_MELON, "box", ingredient | canCountAsSeveral},
    {BallType::BOX_SUPER, "super box", ingredient | canCountAsSeveral},
    {BallType::BOX_GOOD, "good box", ingredient | canCountAsSeveral},
    {BallType::BOX_BAD, "bad box", ingredient | canCountAsSeveral},
};

// A form that each of the six vegetables can have, such as a plain vegetable, an L bomb or a cherry bomb.
struct VegetableForm {
    int codeOffset; // difference between the codes of this form and of the plain vegetable
    const char* name;
    int subtype;
    unsigned traits = 0;
    // Code of the level target for which a collected piece counts. 0: the piece counts as a plain vegetable.
    int specialTargetCode = 0;
    // Name of the picture in the icon atlas. Null: the piece has the plain vegetable's icon.
    const char* iconName = nullptr;
};
constexpr VegetableForm vegetableForms[] = {
    {0, "vegetable", BallSubtype::DEFAULT, storable | canCountAsSeveral},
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
std::vector<PieceCode> listPieces() {
    // Traits are flags that say what a piece can do. These two mean that a vegetable can be on the field when the level starts,
    // and that the player can match it with others.
    constexpr unsigned traitsOfAllVegetables = placeableAtStart | matchable;

    // Add all six vegetables in each of their forms. For example, the second form is the L bomb.
    std::vector<PieceCode> pieces;
    for (const VegetableForm& form : vegetableForms)
        for (int vegetable = BallType::PEPPER; vegetable <= BallType::MELON; ++vegetable)
            pieces.push_back({.code = form.codeOffset + vegetable,
                              .name = form.name,
                              .traits = traitsOfAllVegetables | form.traits,
                              .iconName = form.iconName ? form.iconName : vegetableIcons[vegetable - 1],
                              // If the player must collect tomatoes, a tomato counts in each form, for example as an L bomb. The
                              // only exception: a tomato with a bug counts as a bug.
                              .targetCode = form.specialTargetCode ? form.specialTargetCode : vegetable,
                              .type = vegetable,
                              .subtype = form.subtype});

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

const GroundCode* GroundCode::find(int code) { return findByCode<GroundCode>(groundCodes, code); }
std::span<const GroundCode> GroundCode::all() { return groundCodes; }
const OverlayCode* OverlayCode::find(int code) { return findByCode<OverlayCode>(overlayCodes, code); }
std::span<const OverlayCode> OverlayCode::all() { return overlayCodes; }
const EntryOrExitCode* EntryOrExitCode::find(int code) { return findByCode<EntryOrExitCode>(entryAndExitCodes, code); }
std::span<const EntryOrExitCode> EntryOrExitCode::all() { return entryAndExitCodes; }
const CellTarget* CellTarget::find(int code) { return findByCode<CellTarget>(cellTargets, code); }
std::span<const CellTarget> CellTarget::all() { return cellTargets; }

// Returns the descriptions of all pieces that a level file can contain. The list is created in the first call.
std::span<const PieceCode> PieceCode::all() {
    static const std::vector<PieceCode> pieces = listPieces();
    return pieces;
}
const PieceCode* PieceCode::find(int code) { return findByCode<PieceCode>(all(), code); }

bool PieceCode::hasTrait(int code, Traits trait) {
    const PieceCode* const piece = find(code);
    return piece && piece->hasTrait(trait);
}

} // namespace hollyfen
