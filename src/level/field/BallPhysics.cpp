#include "level/field/BallPhysics.h"

#include "data/KeyCellType.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int size = FieldMeasures::FIELD_SIZE;
constexpr int nowhere = -1;

// Simulates how the pieces fall until all of them have come to rest. The simulation changes copies of the cells. The copies refer
// to the real pieces.
class Fall {
public:
    explicit Fall(const CellGrid& grid) : field_(*BubbleField::getInstance()) {
        cells_.reserve(size * size);
        for (const auto& row : grid)
            for (const BubbleCell* cell : row) cells_.push_back(cell->copy());
    }

    // Returns the actions of the next step of the fall. Returns an empty pack when all pieces have come to rest.
    BubbleActionsPack nextFrame() {
        frame_.clear();
        acted_.fill(false);
        letIngredientsOut();
        for (std::size_t before = frame_.size() + 1; before != frame_.size();) {
            before = frame_.size();
            fallStraight();
            if (field_.hasAnyDropKey())
                enterAtKeys();
            else
                enterAtTop();
            fallSideways();
        }
        bounce();
        return std::move(frame_);
    }

private:
    BubbleCell& at(int column, int row) { return cells_[std::size_t(row * size + column)]; }
    bool& acted(int column, int row) { return acted_[std::size_t(row * size + column)]; }
    bool canFall(int column, int row) { return at(column, row).isEnabledForMove() && !acted(column, row); }
    static bool isOpenBelow(const BubbleCell& cell) { return cell.isFree() && !cell.isCloud(); }

    // Returns the first row, from `row` downwards, in which a falling piece can stop; `nowhere`: the way is blocked. Pieces fall
    // through clouds, and through closed cells, which are gaps in the field.
    int landingRow(int column, int row) {
        for (; row < size; ++row) {
            const BubbleCell& cell = at(column, row);
            if (!cell.isClosed() && !cell.isCloud()) return cell.isFree() ? row : nowhere;
        }
        return nowhere;
    }

    int topRow(int column) {
        for (int row = 0; row < size; ++row)
            if (!at(column, row).isClosed()) return row;
        return nowhere;
    }

    bool leavesHere(int column, int row) {
        if (field_.hasKeyCollectIngredients()) return at(column, row).keyType == KeyCellType::COLLECT_INGREDIENTS;
        for (int below = row + 1; below < size; ++below)
            if (!at(column, below).isClosed()) return false;
        return true;
    }

    void letIngredientsOut() {
        for (int row = 0; row < size; ++row) {
            for (int column = 0; column < size; ++column) {
                BubbleCell& cell = at(column, row);
                if (!cell.ball() || !cell.ball()->isIngredient() || !leavesHere(column, row)) continue;
                auto action = std::make_shared<BubbleActionCollectVO>();
                action->from = cell.pos();
                action->reason = BubbleActionReason::FALLDOWN;
                action->falldown = true;
                frame_.push_back(std::move(action));
                std::erase(falling_, cell.pos());
                cell.setBall(nullptr);
            }
        }
    }

    void fallStraight() {
        for (int row = size - 2; row >= 0; --row) {
            for (int column = 0; column < size; ++column) {
                if (!canFall(column, row)) continue;
                const int to = landingRow(column, row + 1);
                if (to != nowhere) move(column, row, column, to);
            }
        }
    }

    void enterAtTop() {
        for (int column = 0; column < size; ++column) {
            const int top = topRow(column);
            if (top != nowhere && at(column, top).isFree()) enter(column, top);
        }
    }

    void enterAtKeys() {
        for (int column = 0; column < size; ++column)
            for (int row = 0; row < size; ++row)
                if (at(column, row).isFree() && KeyCellType::isAnyDropKeyType(at(column, row).keyType)) enter(column, row);
    }

    void enter(int column, int row) {
        const int to = at(column, row).isCloud() ? landingRow(column, row) : row;
        if (to == nowhere) return;
        BubbleCell& cell = at(column, to);
        const int type = field_.getRandBallType(cell);
        if (type == 0) return;
        auto action = std::make_shared<BubbleActionAddVO>();
        action->to = cell.pos();
        action->manualBall = field_.createBall(type);
        cell.setBall(action->manualBall);
        acted(column, to) = true;
        falling_.push_back(cell.pos());
        frame_.push_back(std::move(action));
    }

    bool isObstacle(int column, int row) {
        const BubbleCell& cell = at(column, row);
        if (cell.isAntiMove() || cell.isBlocked() || cell.isCloud() || (cell.ball() && !cell.ball()->isMovable())) return true;
        return field_.hasAnyDropKey() && row == topRow(column) && !KeyCellType::isAnyDropKeyType(cell.keyType);
    }

    void fallSideways() {
        for (int row = size - 2; row >= 0; --row)
            for (int column = 0; column < size; ++column)
                if (isObstacle(column, row)) fillBelow(column, row + 1);
    }

    // Nothing can fall from above into the cells below an obstacle, so a piece slides in from a neighbouring column.
    void fillBelow(int column, int row) {
        for (; row < size; ++row) {
            const BubbleCell& cell = at(column, row);
            if (cell.isClosed()) continue;
            if (!isOpenBelow(cell)) return;
            const int first = rt::gameplayRandom().chance(0.5) ? 1 : -1;
            for (const int side : {first, -first}) {
                const int from = column + side;
                if (from < 0 || from >= size || !canFall(from, row - 1)) continue;
                return move(from, row - 1, column, row);
            }
        }
    }

    void move(int fromColumn, int fromRow, int toColumn, int toRow) {
        BubbleCell& from = at(fromColumn, fromRow);
        BubbleCell& to = at(toColumn, toRow);
        auto action = std::make_shared<BubbleActionMoveVO>();
        action->from = from.pos();
        action->to = to.pos();
        action->manualBall = from.ball();
        frame_.push_back(std::move(action));
        to.setBall(from.ball());
        from.setBall(nullptr);
        acted(toColumn, toRow) = true;
        const auto known = std::ranges::find(falling_, from.pos());
        if (known != falling_.end())
            *known = to.pos();
        else
            falling_.push_back(to.pos());
    }

    // Adds a bounce for each piece that moved in the previous step and has now come to rest.
    void bounce() {
        std::vector<BubblePosition> stillFalling;
        for (const BubblePosition& position : falling_) {
            if (acted(position.x, position.y)) {
                stillFalling.push_back(position);
                continue;
            }
            auto action = std::make_shared<BubbleActionJumpVO>();
            action->from = action->to = position;
            frame_.push_back(std::move(action));
        }
        falling_ = std::move(stillFalling);
    }

    BubbleField& field_;
    std::vector<BubbleCell> cells_; // row by row
    std::array<bool, size * size> acted_{};
    std::vector<BubblePosition> falling_; // the cells of all pieces that have fallen but have not bounced yet
    BubbleActionsPack frame_;
};

} // namespace

std::deque<BubbleActionsPack> BallPhysics::fallDown(const CellGrid& cells) {
    std::deque<BubbleActionsPack> frames;
    Fall fall(cells);
    for (BubbleActionsPack frame = fall.nextFrame(); !frame.empty(); frame = fall.nextFrame()) frames.push_back(std::move(frame));
    return frames;
}

} // namespace hollyfen
