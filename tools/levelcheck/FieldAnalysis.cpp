#include "FieldAnalysis.h"

#include "data/KeyCellType.h"

#include <algorithm>
#include <utility>

namespace levelcheck {

using namespace hollyfen;

namespace {

bool isInField(int row, int column) { return row >= 0 && row < fieldSize && column >= 0 && column < fieldSize; }

// A level can mark the cells through which new pieces enter the field. `keyCode` is the cell's code in the level's `keyMap`.
bool isMarkedAsEntrance(int keyCode) { return KeyCellType::isAnyDropKeyType(keyCode); }

// Returns the number of cells for which `test(row, column)` is true.
template <class Test>
int countCells(Test test) {
    int found = 0;
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column) found += test(row, column);
    return found;
}

} // namespace

FieldAnalysis::FieldAnalysis(const LevelData& level) : level_(level) {
    if (level.keyMap)
        for (const auto& row : *level.keyMap) hasMarkedEntrances_ |= std::ranges::any_of(row, isMarkedAsEntrance);
    findReachableCells();
    findRemovableOverlays();
}

bool FieldAnalysis::hasCell(int row, int column) const {
    return isInField(row, column) && level_.groundMap[std::size_t(row)][std::size_t(column)] != 0;
}

const OverlayInfo& FieldAnalysis::overlayAt(int row, int column) const {
    return *OverlayInfo::find(level_.cellMap[std::size_t(row)][std::size_t(column)]);
}

bool FieldAnalysis::staysBlocked(int row, int column) const {
    return overlayAt(row, column).hasTrait(OverlayInfo::FILLS_CELL) && !overlayAt(row, column).hasTrait(OverlayInfo::BREAKABLE);
}

bool FieldAnalysis::isPieceEntrance(int row, int column) const {
    if (hasMarkedEntrances_) return isMarkedAsEntrance(cellMarkAt(row, column));
    for (int above = 0; above < row; ++above)
        if (hasCell(above, column)) return false;
    return true;
}

// Returns true if pieces can slide diagonally into this cell. This happens below missing cells and below permanent obstacles.
bool FieldAnalysis::canPiecesSlideInto(int row, int column) const {
    for (int above = row - 1; above >= 0; --above)
        if (!hasCell(above, column) || staysBlocked(above, column)) return true;
    // Some levels mark the cells through which new pieces enter the field. In such a level, columns without a marked cell are
    // filled from the sides, so return true. For columns with a marked cell, the result does not matter: they are filled from
    // above.
    return hasMarkedEntrances_;
}

// Finds all cells that new pieces can reach.
void FieldAnalysis::findReachableCells() {
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column)
            if (isPieceEntrance(row, column)) markReachable(row, column);
}

// Marks a cell that new pieces can reach, and all cells into which they can fall from there. Called for each cell through which
// new pieces enter the field.
void FieldAnalysis::markReachable(int row, int column) {
    // No piece can reach a missing cell, or a cell with an obstacle that the player cannot remove.
    if (!hasCell(row, column) || staysBlocked(row, column)) return;

    // Mark this cell. If it is already marked, there is nothing left to do.
    bool& isFillable = reachableCells_[std::size_t(row)][std::size_t(column)];
    if (isFillable) return;
    isFillable = true;

    // Mark the next cell below this cell, because pieces fall down.
    int below = row + 1;
    while (below < fieldSize && !hasCell(below, column)) ++below; // pieces fall through missing cells
    markReachable(below, column);

    // Mark the cells to the lower left and lower right if pieces can slide into them.
    for (const int side : {column - 1, column + 1})
        if (canPiecesSlideInto(row + 1, side)) markReachable(row + 1, side);
}

// Returns true if the player can make a match at this cell at some time during the level. A match needs three cells in a row or
// column that can contain pieces. It does not matter which pieces are there now, because new pieces keep falling.
bool FieldAnalysis::canMatchAt(int row, int column) const {
    // New pieces must be able to reach the cell. If an obstacle covers the cell, the player must be able to remove it.
    const auto canHoldPiece = [this](int r, int c) {
        return isInField(r, c) && reachableCells_[std::size_t(r)][std::size_t(c)] && canUncover(r, c);
    };

    // The three cells can begin at this cell, or one or two cells before it.
    for (int start = -2; start <= 0; ++start) {
        const int left = column + start, top = row + start;
        if (canHoldPiece(row, left) && canHoldPiece(row, left + 1) && canHoldPiece(row, left + 2)) return true;
        if (canHoldPiece(top, column) && canHoldPiece(top + 1, column) && canHoldPiece(top + 2, column)) return true;
    }
    return false;
}

// Returns false if the cell has an overlay, such as a cloud, that needs a match in a neighbouring cell, but the player can make
// no such match. Until findRemovableOverlays() has finished, also returns false for overlays that have not been examined yet.
bool FieldAnalysis::canUncover(int row, int column) const {
    const bool needsMatchBeside = overlayAt(row, column).hasTrait(OverlayInfo::BREAKABLE);
    return !needsMatchBeside || removableOverlays_[std::size_t(row)][std::size_t(column)];
}

// Finds the overlays that the player can remove. An overlay covers a cell, for example a cloud. The player removes it with a
// match in a neighbouring cell.
void FieldAnalysis::findRemovableOverlays() {
    // Each removed overlay can make more matches possible. So repeat the search until it finds nothing new.
    for (bool changed = true; changed;) {
        changed = false;
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column) {
                // Skip cells whose overlay is already marked as removable, and cells without such an overlay.
                bool& isRemovable = removableOverlays_[std::size_t(row)][std::size_t(column)];
                const bool needsMatchBeside = overlayAt(row, column).hasTrait(OverlayInfo::BREAKABLE);
                if (isRemovable || !needsMatchBeside) continue;

                // Check the four neighbouring cells.
                isRemovable = canMatchAt(row - 1, column) || canMatchAt(row + 1, column) || canMatchAt(row, column - 1) ||
                              canMatchAt(row, column + 1);
                if (isRemovable) changed = true;
            }
    }
}

int FieldAnalysis::cellMarkAt(int row, int column) const {
    return level_.keyMap ? (*level_.keyMap)[std::size_t(row)][std::size_t(column)] : 0;
}

bool FieldAnalysis::hasMarkedCell(int code) const {
    return countCells([&](int row, int column) { return hasCell(row, column) && cellMarkAt(row, column) == code; }) > 0;
}

// Returns true if an ingredient can enter the field through this cell. Ingredients are special pieces, such as pepperboxes, that
// the player must bring to an exit of the field. `ingredient` is the code of the piece.
bool FieldAnalysis::canIngredientEnter(int ingredient, int row, int column) const {
    // No piece can enter through a missing cell, or through a cell with an obstacle that the player cannot remove.
    if (!hasCell(row, column) || staysBlocked(row, column)) return false;

    // A level can mark the cells through which ingredients enter. If it does not, they enter like all other pieces.
    const auto isMarkedEntrance = [this](int r, int c) { return KeyCellType::isAnyDropIngredientKeyType(cellMarkAt(r, c)); };
    if (countCells(isMarkedEntrance) == 0) return isPieceEntrance(row, column);

    // Check the mark of this cell. There is a mark for each kind of ingredient, and the mark DROP_INGREDIENTS for all kinds.
    const int ownKey = ingredient == BallType::PEPPERBOX   ? KeyCellType::DROP_PEPPERBOXES
                       : BallType::isFlaskType(ingredient) ? KeyCellType::DROP_FLASKS
                                                           : KeyCellType::DROP_BOXES;
    return cellMarkAt(row, column) == ownKey || cellMarkAt(row, column) == KeyCellType::DROP_INGREDIENTS;
}

bool FieldAnalysis::canReachExit(int row, int column) const {
    Cells seen{};
    return canReachExit(row, column, seen);
}

// In some levels, the player must bring ingredients to an exit of the field. Returns true if an ingredient can get from this cell
// to an exit. It can fall, and the player can swap it to the left or right. `seen` marks the cells that were already checked.
bool FieldAnalysis::canReachExit(int row, int column, Cells& seen) const {
    if (!hasCell(row, column) || staysBlocked(row, column)) return false; // no ingredient can be here

    // Check each cell only once. Otherwise, this function would call itself forever.
    bool& wasSeen = seen[std::size_t(row)][std::size_t(column)];
    if (wasSeen) return false;
    wasSeen = true;

    // Find the next cell below this one. The field can have holes, and pieces fall through them.
    int below = row + 1;
    while (below < fieldSize && !hasCell(below, column)) ++below;

    // Some levels mark their exits. In all other levels, the lowest cell of each column is an exit.
    const bool isExit = hasMarkedCell(KeyCellType::COLLECT_INGREDIENTS)
                            ? cellMarkAt(row, column) == KeyCellType::COLLECT_INGREDIENTS
                            : below == fieldSize;
    if (isExit) return true;

    // Try to reach an exit from the cells below, to the left and to the right.
    return canReachExit(below, column, seen) || canReachExit(row, column - 1, seen) || canReachExit(row, column + 1, seen);
}

// Returns true if animals on the field keep creating obstacles of the kind `target`: frogs create swamp, and spiders throw webs.
bool FieldAnalysis::isCreatedByAnimal(int target) const {
    // A spider with the period 0 never throws webs.
    const bool spidersThrowWebs =
        std::ranges::any_of(level_.spiders, [](const auto& spider) { return spider.periodInMoves != 0; });
    if (target == ObstacleToRemove::WEB && !spidersThrowWebs) return false;

    const auto createsTarget = [&](int row, int column) {
        const int createdObstacle = overlayAt(row, column).overlayToCreate; // 0: the cell contains no such animal
        return createdObstacle != 0 && OverlayInfo::find(createdObstacle)->levelTargetCode == target;
    };
    return countCells(createsTarget) > 0;
}

// Returns how many obstacles of the kind `target` the player can remove, for example how many clouds. If the level asks for more,
// the player cannot win.
int FieldAnalysis::removableObstacleCount(int target) const {
    // Frogs and spiders create new obstacles again and again. So there is no limit if one of them creates this kind.
    if (isCreatedByAnimal(target)) return unlimited;

    // Count the cells with an obstacle that the player can remove.
    return countCells([&](int row, int column) {
        // Glass is the ground of a cell. The player removes it with a match in the same cell.
        const GroundInfo& ground = *GroundInfo::find(level_.groundMap[std::size_t(row)][std::size_t(column)]);
        if (ground.levelTargetCode == target) return canMatchAt(row, column);

        // All other obstacles, such as clouds, are overlays that cover a cell.
        const bool hasObstacle = hasCell(row, column) && overlayAt(row, column).levelTargetCode == target;
        return hasObstacle && canUncover(row, column);
    });
}

} // namespace levelcheck
