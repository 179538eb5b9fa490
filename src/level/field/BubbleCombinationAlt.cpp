#include "level/field/BubbleCombinationAlt.h"

#include "level/balls/BaseBall.h"
#include "level/cells/BubbleCell.h"

namespace hollyfen {

namespace {

using Pattern = BubbleCombinationPattern;

// The type of a worm equals its subtype. The type of a chrysalis equals its subtype, too.
constexpr int wormType = BallSubtype::WORM_TRANFORM_1, chrysalisType = BallSubtype::WORM_TRANFORM_2;

// Some matches create a special piece. For example, five tomatoes in a line become a super tomato. Returns the subtype of this
// special piece; -1: the match creates none. `type` is the type of the matched pieces.
int getGeneratedItemType(const Pattern& pattern, int type) {
    // Worms become a chrysalis, and chrysalises become a butterfly. The shape of the match does not matter.
    if (type == wormType) return BallSubtype::WORM_TRANFORM_2;      // a chrysalis
    if (type == chrysalisType) return BallSubtype::WORM_TRANFORM_3; // a butterfly

    // Of all other pieces, only vegetables create special pieces. The shape of the match decides which one.
    if (!BallType::isBaseType(type)) return -1;
    switch (pattern.shape) {
    case Pattern::SHAPE_L: return BallSubtype::L_BOMB;
    case Pattern::SHAPE_T: return BallSubtype::T_BOMB;
    case Pattern::SHAPE_5LINE: return BallSubtype::SUPERBOMB; // a super vegetable
    default: return -1;
    }
}

} // namespace

// The drawings show the patterns: # and T are matching pieces, and " / " starts the next row. A special piece can appear at T.
const std::array<Pattern, BubbleCombinationAlt::PATTERNS_TOTAL> BubbleCombinationAlt::PATTERNS{{
    {Pattern::SHAPE_3LINE, 3, {{{0, 0}, {1, 0}, {2, 0}}}, 3, 1, {1, 0}},                 // #T#
    {Pattern::SHAPE_3LINE, 3, {{{0, 0}, {0, 1}, {0, 2}}}, 1, 3, {0, 1}},                 // # / T / #
    {Pattern::SHAPE_4LINE, 4, {{{0, 0}, {1, 0}, {2, 0}, {3, 0}}}, 4, 1, {1, 0}},         // #T##
    {Pattern::SHAPE_4LINE, 4, {{{0, 0}, {0, 1}, {0, 2}, {0, 3}}}, 1, 4, {0, 1}},         // # / T / # / #
    {Pattern::SHAPE_T, 5, {{{0, 0}, {1, 0}, {2, 0}, {1, 1}, {1, 2}}}, 3, 3, {1, 0}},     // #T# / .#. / .#.
    {Pattern::SHAPE_T, 5, {{{2, 0}, {2, 1}, {2, 2}, {0, 1}, {1, 1}}}, 3, 3, {2, 1}},     // ..# / ##T / ..#
    {Pattern::SHAPE_T, 5, {{{0, 2}, {1, 2}, {2, 2}, {1, 0}, {1, 1}}}, 3, 3, {1, 2}},     // .#. / .#. / #T#
    {Pattern::SHAPE_T, 5, {{{0, 0}, {0, 1}, {0, 2}, {1, 1}, {2, 1}}}, 3, 3, {0, 1}},     // #.. / T## / #..
    {Pattern::SHAPE_L, 5, {{{0, 0}, {1, 0}, {2, 0}, {0, 1}, {0, 2}}}, 3, 3, {0, 0}},     // T## / #.. / #..
    {Pattern::SHAPE_L, 5, {{{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}}}, 3, 3, {2, 0}},     // ##T / ..# / ..#
    {Pattern::SHAPE_L, 5, {{{0, 2}, {1, 2}, {2, 2}, {0, 0}, {0, 1}}}, 3, 3, {0, 2}},     // #.. / #.. / T##
    {Pattern::SHAPE_L, 5, {{{0, 2}, {1, 2}, {2, 2}, {2, 0}, {2, 1}}}, 3, 3, {2, 2}},     // ..# / ..# / ##T
    {Pattern::SHAPE_5LINE, 5, {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}}, 5, 1, {2, 0}}, // ##T##
    {Pattern::SHAPE_5LINE, 5, {{{0, 0}, {0, 1}, {0, 2}, {0, 3}, {0, 4}}}, 1, 5, {0, 2}}, // # / # / T / # / #
}};

// A pattern is a shape that counts as a match, for example three cells in a row. Returns true if pieces of the same type fill
// this pattern. `x` and `y`: the cell at the top left corner of the pattern.
bool BubbleCombinationAlt::matches(const Pattern& pattern, const CellGrid& cells, int x, int y) {
    int commonType = BallType::UNDEFINED; // the type of the first piece, which all other pieces must also have
    for (const auto& [dx, dy] : pattern.cellOffsets()) {
        const BubbleCell& cell = *cells[std::size_t(y + dy)][std::size_t(x + dx)];
        if (!cell.ball()) return false;
        if (commonType == BallType::UNDEFINED) commonType = cell.ball()->type;
        if (cell.ball()->type != commonType || !cell.ball()->isMatchable()) return false;
        if (cell.isFrozen() || cell.isMushroom()) return false; // frozen: under leaves, swamp or snow
    }
    return true;
}

// A pattern is a shape that counts as a match, for example three cells in a row. If pieces of the same type fill this pattern,
// returns the match. Otherwise, returns nothing. `x` and `y`: the cell at the top left corner of the pattern.
std::optional<BubbleCombination> BubbleCombinationAlt::searchForCombination(const Pattern& pattern, const CellGrid& cells, int x,
                                                                            int y) {
    if (!matches(pattern, cells, x, y)) return std::nullopt;

    // Store the cells and the pieces of the match. The pattern only knows how far each cell is away from the pattern's corner.
    // place() turns this into a position on the field.
    const auto place = [x, y](Pattern::Offset offset) { return BubblePosition{x + offset.dx, y + offset.dy}; };
    BubbleCombination found;
    for (const Pattern::Offset offset : pattern.cellOffsets()) found.cellCoordinates.push_back(place(offset));
    for (const BubblePosition& position : found.cellCoordinates) found.balls.push_back(cells[position.y][position.x]->ball());
    found.ballType = found.balls.front()->type;
    found.shape = pattern.shape;
    found.pattern = &pattern;
    // If two matches overlap, the match with the higher priority counts. The priority is the pattern's index in PATTERNS.
    found.priority = int(&pattern - PATTERNS.data());
    found.x = x;
    found.y = y;

    // Some matches turn one of their pieces into a special piece, for example a bomb. Store the subtype of the special piece (-1:
    // none) and the cell where it appears.
    found.specialPieceSubtype = getGeneratedItemType(pattern, found.ballType);
    if (found.specialPieceSubtype != -1) found.generatePosition = place(pattern.transformPoint);
    return found;
}

} // namespace hollyfen
