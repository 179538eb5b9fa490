#include "level/field/BallPhysics.h"

#include "data/KeyCellType.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int noRow = -1;

// Simulates how the pieces fall until all of them have come to rest. The simulation changes copies of the cells. The copies refer
// to the real pieces.
class FallSimulation {
public:
    explicit FallSimulation(const CellGrid& grid) : field_(*BubbleField::getInstance()) {
        cells_.reserve(fieldSize * fieldSize);
        for (const auto& row : grid)
            for (const BubbleCell* cell : row) cells_.push_back(cell->copy());
    }

    // Returns the actions of the next step of the fall. Returns an empty pack when all pieces have come to rest.
    BubbleActionsPack nextStepActions() {
        stepActions_.clear();
        movedPieceFlags_.fill(false);
        removeIngredientsAtExits();
        // Each piece that moves can make room for another piece. So repeat this until nothing moves any more.
        std::size_t oldActionCount = 0;
        do {
            oldActionCount = stepActions_.size();
            movePiecesDown();
            if (field_.hasAnyDropKey())
                addPiecesAtEntryCells();
            else
                addPiecesAtTop();
            movePiecesSideways();
        } while (stepActions_.size() != oldActionCount);
        addBouncesOfLandedPieces();
        return std::move(stepActions_);
    }

private:
    BubbleCell& cellAt(int column, int row) { return cells_[std::size_t(row * fieldSize + column)]; }
    bool& hasMoved(int column, int row) { return movedPieceFlags_[std::size_t(row * fieldSize + column)]; }
    // Each piece moves at most once in each step of the fall.
    bool canFall(int column, int row) { return cellAt(column, row).isEnabledForMove() && !hasMoved(column, row); }
    static bool isFillable(const BubbleCell& cell) { return cell.isFree() && !cell.isCloud(); }

    // Returns the first row, from `firstRow` downwards, in which a falling piece can stop; `noRow`: the way is blocked. Pieces
    // fall through clouds, and through closed cells, which are gaps in the field.
    int landingRow(int column, int firstRow) {
        for (int row = firstRow; row < fieldSize; ++row) {
            const BubbleCell& cell = cellAt(column, row);
            const bool fallsThrough = cell.isClosed() || cell.isCloud();
            if (!fallsThrough) return cell.isFree() ? row : noRow;
        }
        return noRow;
    }

    int topRow(int column) {
        for (int row = 0; row < fieldSize; ++row)
            if (!cellAt(column, row).isClosed()) return row;
        return noRow;
    }

    // If the level defines no exits, ingredients leave the field at the lowest cell of each column.
    bool isIngredientExit(int column, int row) {
        if (field_.hasKeyCollectIngredients()) return cellAt(column, row).keyType == KeyCellType::COLLECT_INGREDIENTS;
        for (int below = row + 1; below < fieldSize; ++below)
            if (!cellAt(column, below).isClosed()) return false;
        return true;
    }

    void removeIngredientsAtExits() {
        for (int row = 0; row < fieldSize; ++row) {
            for (int column = 0; column < fieldSize; ++column) {
                BubbleCell& cell = cellAt(column, row);
                if (!cell.ball() || !cell.ball()->isIngredient() || !isIngredientExit(column, row)) continue;
                auto action = std::make_shared<BubbleActionCollectVO>();
                action->from = cell.pos();
                action->reason = BubbleActionReason::FALLDOWN;
                action->leavesField = true;
                stepActions_.push_back(std::move(action));
                std::erase(fallingPositions_, cell.pos());
                cell.setBall(nullptr);
            }
        }
    }

    // Begins with the lowest pieces, because they make room for the pieces above them.
    void movePiecesDown() {
        for (int row = fieldSize - 2; row >= 0; --row) {
            for (int column = 0; column < fieldSize; ++column) {
                if (!canFall(column, row)) continue;
                const int to = landingRow(column, row + 1);
                if (to != noRow) movePiece(column, row, column, to);
            }
        }
    }

    void addPiecesAtTop() {
        for (int column = 0; column < fieldSize; ++column) {
            const int top = topRow(column);
            if (top != noRow && cellAt(column, top).isFree()) addPiece(column, top);
        }
    }

    void addPiecesAtEntryCells() {
        for (int column = 0; column < fieldSize; ++column)
            for (int row = 0; row < fieldSize; ++row)
                if (cellAt(column, row).isFree() && KeyCellType::isAnyDropKeyType(cellAt(column, row).keyType))
                    addPiece(column, row);
    }

    // Adds a random new piece to this cell. If a cloud is in the cell, the piece falls through it.
    void addPiece(int column, int row) {
        const int to = cellAt(column, row).isCloud() ? landingRow(column, row) : row;
        if (to == noRow) return;
        BubbleCell& cell = cellAt(column, to);
        const int type = field_.getRandBallType(cell);
        if (type == 0) return; // the level defines no pieces
        auto action = std::make_shared<BubbleActionAddVO>();
        action->to = cell.pos();
        action->manualBall = field_.createBall(type);
        cell.setBall(action->manualBall);
        hasMoved(column, to) = true;
        fallingPositions_.push_back(cell.pos());
        stepActions_.push_back(std::move(action));
    }

    // Returns true if no piece can fall from this cell into the cells below.
    bool isObstacle(int column, int row) {
        const BubbleCell& cell = cellAt(column, row);
        if (cell.isAntiMove() || cell.isBlocked() || cell.isCloud()) return true;
        if (cell.ball() && !cell.ball()->isMovable()) return true;
        // If new pieces appear only in certain cells, the other columns get no pieces from above.
        return field_.hasAnyDropKey() && row == topRow(column) && !KeyCellType::isAnyDropKeyType(cell.keyType);
    }

    void movePiecesSideways() {
        for (int row = fieldSize - 2; row >= 0; --row)
            for (int column = 0; column < fieldSize; ++column)
                if (isObstacle(column, row)) fillBelowObstacle(column, row + 1);
    }

    // Nothing can fall from above into the cells below an obstacle, so a piece slides in from a neighbouring column.
    void fillBelowObstacle(int column, int firstRow) {
        for (int row = firstRow; row < fieldSize; ++row) {
            const BubbleCell& cell = cellAt(column, row);
            if (cell.isClosed()) continue;
            if (!isFillable(cell)) return;
            const int firstSide = rt::gameplayRandom().chance(0.5) ? 1 : -1;
            for (const int side : {firstSide, -firstSide}) {
                const int neighbour = column + side;
                if (neighbour < 0 || neighbour >= fieldSize || !canFall(neighbour, row - 1)) continue;
                return movePiece(neighbour, row - 1, column, row);
            }
        }
    }

    void movePiece(int fromColumn, int fromRow, int toColumn, int toRow) {
        BubbleCell& from = cellAt(fromColumn, fromRow);
        BubbleCell& to = cellAt(toColumn, toRow);
        auto action = std::make_shared<BubbleActionMoveVO>();
        action->from = from.pos();
        action->to = to.pos();
        action->manualBall = from.ball();
        stepActions_.push_back(std::move(action));
        to.setBall(from.ball());
        from.setBall(nullptr);
        hasMoved(toColumn, toRow) = true;
        const auto oldPosition = std::ranges::find(fallingPositions_, from.pos());
        if (oldPosition != fallingPositions_.end())
            *oldPosition = to.pos();
        else
            fallingPositions_.push_back(to.pos());
    }

    // Adds a bounce for each piece that moved in the previous step and has now come to rest.
    void addBouncesOfLandedPieces() {
        std::vector<BubblePosition> stillFalling;
        for (const BubblePosition& position : fallingPositions_) {
            if (hasMoved(position.x, position.y)) {
                stillFalling.push_back(position);
                continue;
            }
            auto action = std::make_shared<BubbleActionJumpVO>();
            action->from = position;
            action->to = position;
            stepActions_.push_back(std::move(action));
        }
        fallingPositions_ = std::move(stillFalling);
    }

    BubbleField& field_;
    std::vector<BubbleCell> cells_; // row by row
    std::array<bool, fieldSize * fieldSize> movedPieceFlags_{};
    std::vector<BubblePosition> fallingPositions_; // the cells of all pieces that have fallen but have not bounced yet
    BubbleActionsPack stepActions_;
};

} // namespace

// Called when cells have become empty, for example after a match. Calculates how the pieces above fall into the empty cells, and
// which new pieces appear. Returns one pack of actions for each step of the fall. The field does not change until the game plays
// these actions.
std::deque<BubbleActionsPack> BallPhysics::fallDown(const CellGrid& cells) {
    std::deque<BubbleActionsPack> steps;
    FallSimulation simulation(cells);
    for (;;) {
        BubbleActionsPack actions = simulation.nextStepActions();
        if (actions.empty()) return steps; // all pieces have come to rest
        steps.push_back(std::move(actions));
    }
}

} // namespace hollyfen
