#include "level/field/BubbleSuggest.h"

#include "level/balls/BaseBall.h"
#include "level/field/BubbleCombinationAlt.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <span>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int requestedHintDelay = 10; // milliseconds

struct Offset {
    int dx, dy;
};
// A swap of two neighbouring cells can complete a line of three pieces.
struct SwapDirection {
    Offset secondCellOffset; // position of the second cell, relative to the first cell
    Offset lineStarts[7];    // where such a line can begin (its left or top cell), relative to the first cell
};
constexpr SwapDirection swapDirections[] = {
    {{1, 0}, {{1, 0}, {0, 0}, {-2, 0}, {1, -1}, {1, -2}, {0, -1}, {0, -2}}},
    {{0, 1}, {{0, 1}, {0, 0}, {0, -2}, {-1, 1}, {-2, 1}, {-1, 0}, {-2, 0}}},
};

// Returns the patterns for a vertical and a horizontal line of three pieces, in this order. All other patterns contain such a
// line.
auto linePatterns() {
    constexpr std::size_t count = BubbleCombinationAlt::FAST_SEARCH_START_PRIORITY + 1; // they have the lowest priorities
    return std::span(BubbleCombinationAlt::PATTERNS).first(count) | std::views::reverse;
}

// Returns the numbers of all rows or columns in random order.
std::array<int, fieldSize> getShuffledInt() {
    std::array<int, fieldSize> order;
    std::iota(order.begin(), order.end(), 0);
    rt::gameplayRandom().shuffle(order);
    return order;
}

bool areSwappable(const BubbleCell& a, const BubbleCell& b) {
    return a.isEnabledForMove() && b.isEnabledForMove() && a.ball()->type != b.ball()->type;
}

// Returns the positions at which a line through one of the two swapped cells can begin. Some of them may lie outside the field.
std::vector<BubblePosition> possibleLineStarts(BubblePosition firstCell, const SwapDirection& direction) {
    std::vector<BubblePosition> starts;
    for (const auto [dx, dy] : direction.lineStarts) starts.push_back({firstCell.x + dx, firstCell.y + dy});
    return starts;
}

// Searches for three equal pieces in a line. `starts` are the positions at which the line can begin, with its left or top cell.
// Returns the three cells of the line, or an empty list if there is none.
BubbleSuggest::Cells searchComboFromPoint(const CellGrid& cells, const std::vector<BubblePosition>& starts) {
    for (const BubbleCombinationPattern& line : linePatterns()) {
        for (const auto [x, y] : starts) {
            // Skip this position if the line would not fit into the field, or if its three pieces do not match.
            const bool isInsideField = x >= 0 && y >= 0 && x <= fieldSize - line.width && y <= fieldSize - line.height;
            if (!isInsideField || !BubbleCombinationAlt::matches(line, cells, x, y)) continue;

            // Return the cells of the line.
            BubbleSuggest::Cells found;
            for (const auto [dx, dy] : line.cellOffsets()) found.push_back(cells[std::size_t(y + dy)][std::size_t(x + dx)]);
            return found;
        }
    }
    return {};
}

// Tests a swap of two neighbouring pieces. Returns the three cells of the line that the swap would create, or an empty list if it
// would create none. `direction` tells where the second piece is: to the right of the first piece, or below it.
BubbleSuggest::Cells cellsOfLineAfterSwap(CellGrid& cells, BubblePosition firstCell, const SwapDirection& direction) {
    // Find the two cells. Return if the second cell lies outside the field, or if the player cannot swap the pieces.
    const BubblePosition secondCell{firstCell.x + direction.secondCellOffset.dx, firstCell.y + direction.secondCellOffset.dy};
    if (!secondCell.isValid()) return {};
    BubbleCell*& first = cells[std::size_t(firstCell.y)][std::size_t(firstCell.x)];
    BubbleCell*& second = cells[std::size_t(secondCell.y)][std::size_t(secondCell.x)];
    if (!areSwappable(*first, *second)) return {};

    // Swap the cells in the grid, search for a line, and undo the swap. The new line must contain one of the two cells, so search
    // only there.
    std::swap(first, second);
    BubbleSuggest::Cells line = searchComboFromPoint(cells, possibleLineStarts(firstCell, direction));
    std::swap(first, second);
    return line;
}

// Returns true if the tutorial allows the player to swap the piece in this cell with a neighbour. Always true if no tutorial is
// running.
bool isMoveAllowedByTutorial(const BubbleCell* cell) {
    const auto allows = [cell](int dx, int dy) { return HelperHF::canMoveTo(cell->x + dx, cell->y + dy); };
    return allows(0, 0) && (allows(1, 0) || allows(-1, 0) || allows(0, 1) || allows(0, -1));
}

} // namespace

void BubbleSuggest::cleanUp() {
    stopTimer();
    hintCells_.clear();
    stopCallbacks();
}

void BubbleSuggest::startTimer(int delay) {
    stopTimer();
    timer_ = rt::timers().afterMilliseconds(delay, this, [this] { startAnimation(); });
    field_.startBoringMode();
}

void BubbleSuggest::showSoon() {
    isHintDue_ = true;
    if (field_.weCanMove()) showIfDue();
}

void BubbleSuggest::showIfDue() {
    if (!isHintDue_) return;
    isHintDue_ = false;
    startTimer(requestedHintDelay);
}

void BubbleSuggest::stopTimer() {
    finishAnimation();
    rt::timers().cancel(timer_);
}

void BubbleSuggest::finishAnimation() {
    for (const BubbleCell* cell : hintCells_)
        if (cell->ball()) cell->ball()->hideHint();
}

// Called when the player has done nothing for a while. Also called when the tutorial wants to show a move. Shows a hint: three
// pieces shake, which the player can bring into a line with one swap.
void BubbleSuggest::startAnimation() {
    if (field_.phase() == BubbleField::Phase::UndoingSwap) return showSoon(); // two pieces are moving, so show the hint later
    stopTimer();                                                              // also hides the previous hint

    // The tutorial can forbid some moves. To complete the line, the player moves only one of the three pieces. So show the hint
    // if the tutorial allows a move with any of them. Otherwise, try again later.
    const Cells cells = getSuggestedComboCells();
    const bool isForbiddenByTutorial = std::ranges::none_of(cells, isMoveAllowedByTutorial);
    if (isForbiddenByTutorial) return startTimer();

    // Let the three pieces shake.
    for (const BubbleCell* cell : cells)
        if (cell->ball()) cell->ball()->showHint();
}

// Returns true if the field already contains a match, without another swap.
bool BubbleSuggest::hasCombinations(const CellGrid& cells) {
    for (const BubbleCombinationPattern& pattern : linePatterns()) {
        for (int y = 0; y <= fieldSize - pattern.height; ++y)
            for (int x = 0; x <= fieldSize - pattern.width; ++x)
                if (BubbleCombinationAlt::matches(pattern, cells, x, y)) return true;
    }
    return false;
}

BubbleSuggest::Cells BubbleSuggest::getSuggestedComboCells() {
    std::string hash = getCurrentFieldHash(); // the last result is still valid if the field has not changed
    if (!hintCells_.empty() && hash == cachedHash_) return hintCells_;
    cachedHash_ = std::move(hash);
    return hintCells_ = findHintCells();
}

// Searches for a move that the game can show to the player as a hint. Returns the cells of three pieces that one swap would bring
// into a line, or an empty list if no move is possible.
BubbleSuggest::Cells BubbleSuggest::findHintCells() const {
    // Try the cells in random order, so that the hint is not always in the same corner.
    const auto rows = getShuffledInt(), columns = getShuffledInt();
    CellGrid cells = field_.cloneFieldCells(); // the swaps are tried in this copy, so the field does not change
    for (const int row : rows) {
        for (const int column : columns) {
            // Try to swap the piece with its right neighbour, and then with the neighbour below. So each swap is tried only once.
            // cellsOfLineAfterSwap() undoes the swap in `cells`.
            for (const SwapDirection& direction : swapDirections) {
                Cells line = cellsOfLineAfterSwap(cells, {column, row}, direction);
                if (!line.empty()) return line;
            }
        }
    }
    return {};
}

void BubbleSuggest::setHintCells(Cells cells) {
    finishAnimation(); // hides the previous hint
    hintCells_ = std::move(cells);
    cachedHash_ = getCurrentFieldHash();
}

// Returns a text that changes whenever a piece or an obstacle on the field changes. As long as the text is the same, the last
// hint is still valid.
std::string BubbleSuggest::getCurrentFieldHash() const {
    std::string hash;
    hash.reserve(fieldSize * fieldSize * 8); // about eight characters for each cell
    for (const auto& row : field_.cloneFieldCells()) {
        for (const BubbleCell* cell : row) {
            // Add the cell's obstacle, a star if the cell is covered with snow, and the kind of its piece.
            hash += std::to_string(cell->getCellType()) + (cell->isSnowCovered() ? "*," : ",");
            hash += cell->ball() ? std::to_string(cell->ball()->type) + "," + std::to_string(cell->ball()->getSubType()) : "-";
            hash += "|";
        }
    }
    return hash;
}

} // namespace hollyfen
