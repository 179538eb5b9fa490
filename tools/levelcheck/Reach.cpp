#include "Reach.h"

#include "data/KeyCellType.h"

#include <algorithm>
#include <utility>

namespace levelcheck {

using namespace hollyfen;

namespace {

bool isIn(int row, int column) { return row >= 0 && row < size && column >= 0 && column < size; }
bool isDropKey(int key) { return KeyCellType::isAnyDropKeyType(key); }

template <class Test>
int count(Test test) {
    int found = 0;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) found += test(row, column);
    return found;
}

} // namespace

Reach::Reach(const LevelData& level) : level_(level) {
    if (level.keyMap)
        for (const auto& row : *level.keyMap) hasDropKeys_ |= std::ranges::any_of(row, isDropKey);
    fill();
    clear();
}

bool Reach::isCell(int row, int column) const {
    return isIn(row, column) && level_.groundMap[std::size_t(row)][std::size_t(column)] != 0;
}

const OverlayCode& Reach::overlay(int row, int column) const {
    return *OverlayCode::find(level_.cellMap[std::size_t(row)][std::size_t(column)]);
}

bool Reach::staysBlocked(int row, int column) const {
    return overlay(row, column).is(OverlayCode::FILLS_CELL) && !overlay(row, column).is(OverlayCode::WEARS_AWAY);
}

bool Reach::enters(int row, int column) const {
    if (hasDropKeys_) return isDropKey(key(row, column));
    for (int above = 0; above < row; ++above)
        if (isCell(above, column)) return false;
    return true;
}

// Returns true if pieces can slide diagonally into this cell. This happens below missing cells and below permanent obstacles.
bool Reach::coveredFromAbove(int row, int column) const {
    for (int above = row - 1; above >= 0; --above)
        if (!isCell(above, column) || staysBlocked(above, column)) return true;
    // Some levels mark the cells through which new pieces enter the field (drop keys). In such a level, columns without a drop
    // key are filled from the sides, so return true. For columns with a drop key, the result does not matter: they are filled
    // from above.
    return hasDropKeys_;
}

bool Reach::visit(int row, int column) {
    if (!isCell(row, column) || staysBlocked(row, column) || fillable_[std::size_t(row)][std::size_t(column)]) return false;
    return fillable_[std::size_t(row)][std::size_t(column)] = true;
}

void Reach::fill() {
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            if (enters(row, column)) visit(row, column);
    for (bool changed = true; changed;) {
        changed = false;
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                if (!fillable_[std::size_t(row)][std::size_t(column)]) continue;
                int below = row + 1;
                while (below < size && !isCell(below, column)) ++below; // pieces fall through missing cells
                changed |= visit(below, column);
                for (const int side : {column - 1, column + 1})
                    if (isCell(row + 1, side) && coveredFromAbove(row + 1, side)) changed |= visit(row + 1, side);
            }
    }
}

bool Reach::inLine(int row, int column) const {
    const auto holds = [this](int r, int c) {
        return isIn(r, c) && fillable_[std::size_t(r)][std::size_t(c)] && !covered_[std::size_t(r)][std::size_t(c)];
    };
    for (int start = -2; start <= 0; ++start) {
        if (holds(row, column + start) && holds(row, column + start + 1) && holds(row, column + start + 2)) return true;
        if (holds(row + start, column) && holds(row + start + 1, column) && holds(row + start + 2, column)) return true;
    }
    return false;
}

// Finds out which overlays, such as clouds, the player can remove with matches in neighbouring cells.
void Reach::clear() {
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            covered_[std::size_t(row)][std::size_t(column)] = overlay(row, column).is(OverlayCode::WEARS_AWAY);
    // Repeat the search, because each removed overlay can make more matches possible.
    for (bool changed = true; changed;) {
        changed = false;
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                bool& covered = covered_[std::size_t(row)][std::size_t(column)];
                if (!covered) continue;
                if (inLine(row - 1, column) || inLine(row + 1, column) || inLine(row, column - 1) || inLine(row, column + 1)) {
                    covered = false;
                    changed = true;
                }
            }
    }
}

int Reach::key(int row, int column) const { return level_.keyMap ? (*level_.keyMap)[std::size_t(row)][std::size_t(column)] : 0; }

bool Reach::hasKey(int code) const {
    return count([&](int row, int column) { return isCell(row, column) && key(row, column) == code; }) > 0;
}

bool Reach::lets(int ingredient, int row, int column) const {
    const auto isEntry = [this](int r, int c) { return KeyCellType::isAnyDropIngredientKeyType(key(r, c)); };
    if (!isCell(row, column) || staysBlocked(row, column)) return false;
    if (count(isEntry) == 0) return enters(row, column);
    const int own = ingredient == BallType::PEPPERBOX   ? KeyCellType::DROP_PEPPERBOXES
                    : BallType::isFlaskType(ingredient) ? KeyCellType::DROP_FLASKS
                                                        : KeyCellType::DROP_BOXES;
    return key(row, column) == own || key(row, column) == KeyCellType::DROP_INGREDIENTS;
}

bool Reach::leadsOut(int row, int column) const {
    Cells seen{};
    return leadsOut(row, column, seen);
}

// Returns true if an ingredient can get from this cell to an exit, by falling or by swaps to the left or right.
bool Reach::leadsOut(int row, int column, Cells& seen) const {
    if (!isCell(row, column) || staysBlocked(row, column) || std::exchange(seen[std::size_t(row)][std::size_t(column)], true))
        return false;
    int below = row + 1;
    while (below < size && !isCell(below, column)) ++below;
    if (hasKey(KeyCellType::COLLECT_INGREDIENTS) ? key(row, column) == KeyCellType::COLLECT_INGREDIENTS : below == size)
        return true;
    return leadsOut(below, column, seen) || leadsOut(row, column - 1, seen) || leadsOut(row, column + 1, seen);
}

int Reach::clearable(int target) const {
    const bool spidersRest = std::ranges::all_of(level_.spiders, [](const auto& spider) { return spider.period == 0; });
    const auto spawns = [&](int row, int column) {
        return OverlayCode::find(overlay(row, column).spawns)->target == target && !(target == CellTarget::WEB && spidersRest);
    };
    if (count(spawns) > 0) return unlimited;
    return count([&](int row, int column) {
        if (GroundCode::find(level_.groundMap[std::size_t(row)][std::size_t(column)])->target == target)
            return inLine(row, column);
        return isCell(row, column) && overlay(row, column).target == target && !covered_[std::size_t(row)][std::size_t(column)];
    });
}

} // namespace levelcheck
