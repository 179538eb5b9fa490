#include "data/LevelCodes.h"

#include "data/CellGroundType.h"
#include "data/CellType.h"

#include <algorithm>
#include <vector>

namespace hollyfen {

namespace {

using Ground = CellGroundType;
constexpr GroundCode grounds[] = {
    {Ground::CLOSE},
    {Ground::OPEN},
    {Ground::RICH},
    {Ground::GLASS_1_1, 1, Ground::GLASS_2_1, CellTarget::GLASS},
    {Ground::GLASS_2_1, 2, Ground::GLASS_3_1, CellTarget::GLASS},
    {Ground::GLASS_3_1, 3, Ground::GLASS_4_1, CellTarget::GLASS},
    {Ground::GLASS_4_1, 4, Ground::OPEN, CellTarget::GLASS},
    {Ground::GLASS_1_2, 1, Ground::GLASS_2_2, CellTarget::GLASS},
    {Ground::GLASS_2_2, 2, Ground::GLASS_3_2, CellTarget::GLASS},
    {Ground::GLASS_3_2, 3, Ground::GLASS_4_2, CellTarget::GLASS},
    {Ground::GLASS_4_2, 4, Ground::RICH, CellTarget::GLASS},
};

constexpr unsigned fills = OverlayCode::FILLS_CELL, wears = OverlayCode::WEARS_AWAY;
constexpr OverlayCode overlays[] = {
    {CellType::BLANK},
    {CellType::FLOWER_1, fills | wears, CellType::FLOWER_2, CellTarget::FLOWER},
    {CellType::FLOWER_2, fills | wears, CellType::FLOWER_3, CellTarget::FLOWER},
    {CellType::FLOWER_3, fills | wears, CellType::BLANK, CellTarget::FLOWER},
    {CellType::FLOWER_RED_1, fills | wears, CellType::FLOWER_RED_2, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_2, fills | wears, CellType::FLOWER_RED_3, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_3, fills | wears, CellType::FLOWER_RED_4, CellTarget::FLOWER_RED},
    {CellType::FLOWER_RED_4, fills | wears, CellType::BLANK, CellTarget::FLOWER_RED},
    {CellType::LEAVES_1, wears, CellType::LEAVES_2},
    {CellType::LEAVES_2, wears, CellType::LEAVES_3},
    {CellType::LEAVES_3, wears, CellType::BLANK},
    {CellType::MUSHROOM_1, fills, CellType::MUSHROOM_2},
    {CellType::MUSHROOM_2, fills, CellType::MUSHROOM_3},
    {CellType::MUSHROOM_3, fills, CellType::MUSHROOM_4},
    {CellType::MUSHROOM_4, fills, CellType::MUSHROOM_5},
    {CellType::MUSHROOM_5, fills, CellType::MUSHROOM_5},
    {CellType::SWAMP, wears, CellType::BLANK, CellTarget::SWAMP},
    {CellType::SWAMP_GENERATOR, fills, CellType::BLANK, 0, CellType::SWAMP},
    {CellType::SPIDER_WEB, 0, CellType::BLANK, CellTarget::WEB},
    {CellType::SPIDER, fills, CellType::SPIDER, 0, CellType::SPIDER_WEB},
    {CellType::CLOUD_1, fills | wears, CellType::CLOUD_2, CellTarget::CLOUD},
    {CellType::CLOUD_2, fills | wears, CellType::CLOUD_3, CellTarget::CLOUD},
    {CellType::CLOUD_3, fills | wears, CellType::BLANK, CellTarget::CLOUD},
};

constexpr CellTarget cellTargets[] = {
    {CellTarget::FLOWER_RED, "flowerRed_4_idle"},
    {CellTarget::FLOWER, "flower_3_idle"},
    {CellTarget::CLOUD, "icon_cloud"},
    {CellTarget::GLASS, "icon_glass"},
    {CellTarget::SWAMP, "icon_swamp"},
    {CellTarget::WEB, "icon_web"},
};

constexpr unsigned placed = PieceCode::PLACED, ingredient = placed | PieceCode::INGREDIENT, storage = placed | PieceCode::STORAGE,
                   large = PieceCode::LARGE, stored = PieceCode::STORED, gains = PieceCode::GAINS;
constexpr int butterflyOnMap = 603;
constexpr PieceCode otherPieces[] = {
    {BallType::PEPPERBOX, ingredient, BallType::PEPPERBOX, 0, "pepperbox"},
    {BallType::WORM, stored, BallType::WORM, 0, "worm_3_icon"},
    {BallType::SAND_WORM_HOLE, placed},
    {BallType::SNAIL, placed, BallType::SNAIL, 0, "icon_snail"},
    {BallType::GOO, placed, BallType::GOO, 0, "icon_goo"},
    {BallSubtype::WORM_TRANFORM_1, placed | gains, BallSubtype::WORM_TRANFORM_1},
    {BallSubtype::WORM_TRANFORM_2, placed | gains, BallSubtype::WORM_TRANFORM_2},
    {butterflyOnMap, placed, BallType::WORM, 0, "worm_3_icon"},
    {BallType::BASKET, storage | large, BallType::BASKET, 0, "basket_icon"},
    {BallType::MINI_BASKET, storage, BallType::MINI_BASKET, 0, "miniBasket_icon"},
    {BallType::CAULDRON, storage | large, BallType::CAULDRON, 0, "icon_cauldron"},
    {BallType::PIZZA, storage | large, BallType::PIZZA, 0, "icon_pizza"},
    {BallType::FLASK_GREEN, ingredient, BallType::FLASK_GREEN, 0, "flask_normal_green"},
    {BallType::FLASK_RED, ingredient, BallType::FLASK_RED, 0, "flask_normal_red"},
    {BallType::SHIVERS_GREEN, gains, BallType::SHIVERS_GREEN, 0, "flask_bang_green"},
    {BallType::SHIVERS_RED, gains, BallType::SHIVERS_RED, 0, "flask_bang_red"},
};

// Each of the six vegetables comes in these forms.
struct Form {
    int offset;
    unsigned traits;
    int target = 0;             // 0: its vegetable
    const char* icon = nullptr; // none: its vegetable's
};
constexpr Form forms[] = {
    {0, placed | stored | gains},                   // plain
    {20, placed},                                   // L bomb
    {40, placed},                                   // T bomb
    {60, placed},                                   // super piece
    {80, placed},                                   // cherry bomb
    {90, placed, BallType::BUG_PEPPER, "icon_bug"}, // bug
};
constexpr const char* vegetableIcons[] = {"Crystal_1_icon", "Crystal_2_icon", "Crystal_3_icon",
                                          "Crystal_4_icon", "Crystal_5_icon", "Crystal_6_icon"};

std::vector<PieceCode> listPieces() {
    std::vector<PieceCode> pieces;
    for (const Form& form : forms)
        for (int vegetable = BallType::PEPPER; vegetable <= BallType::MELON; ++vegetable)
            pieces.push_back({form.offset + vegetable, form.traits, form.target ? form.target : vegetable, vegetable,
                              form.icon ? form.icon : vegetableIcons[vegetable - 1]});
    for (const PieceCode& piece : otherPieces) pieces.push_back(piece);
    for (int box = BallType::BOX_PEPPER; box <= BallType::BOX_BAD; ++box) pieces.push_back({box, ingredient | gains, box});
    return pieces;
}

template <class Row, class Table>
const Row* rowOf(const Table& table, int code) {
    const auto row = std::ranges::find(table, code, &Row::code);
    return row == std::end(table) ? nullptr : &*row;
}

} // namespace

const GroundCode* GroundCode::find(int code) { return rowOf<GroundCode>(grounds, code); }
const OverlayCode* OverlayCode::find(int code) { return rowOf<OverlayCode>(overlays, code); }
std::span<const OverlayCode> OverlayCode::all() { return overlays; }
const CellTarget* CellTarget::find(int code) { return rowOf<CellTarget>(cellTargets, code); }

const PieceCode* PieceCode::find(int code) {
    static const std::vector<PieceCode> pieces = listPieces();
    return rowOf<PieceCode>(pieces, code);
}

bool PieceCode::is(int code, Traits trait) {
    const PieceCode* const piece = find(code);
    return piece && piece->is(trait);
}

} // namespace hollyfen
