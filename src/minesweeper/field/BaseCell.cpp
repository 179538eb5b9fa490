#include "minesweeper/field/BaseCell.h"

#include "base/log/Log.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/MinerField.h"

#include <algorithm>

namespace hollyfen {

BaseCell::~BaseCell() {
    if (view_) view_->dispose();
}

int BaseCell::setNeighborhoodCells(Cells neighbours) {
    neighbours_ = std::move(neighbours);
    return countBomb_ = int(std::ranges::count_if(neighbours_, &BaseCell::isBomb));
}

void BaseCell::createView(rt::Sprite& container, int coverType) {
    view_ = container.add(rt::make<CellView>());
    view_->setName("cell" + getUID());
    view_->setTopLayer(coverType);
    view_->updatePos(x, y);
    updateView();
}

void BaseCell::updateView() { view_->updateView(hasMine_, !open_, countBomb_); }

void BaseCell::open(bool cascade) {
    if (open_) return;
    open_ = true;
    constexpr bool isClosed = false;
    view_->updateParamView(hasMine_, isClosed, countBomb_); // only stores the data; animateOpen() then redraws the cell
    if (hasMine_) Log::n("Bomb opened");
    field_.onCellsChanged(); // updates the score, and opens mines that are now surrounded by open cells
    view_->animateOpen([this, cascade] { onCoverRemoved(cascade); });
}

// Called when the animation has removed the cell's cover.
void BaseCell::onCoverRemoved(bool cascade) {
    field_.onCellsChanged();
    const bool opensNeighbours = cascade && countBomb_ == 0;
    if (!opensNeighbours) return;
    for (BaseCell* const neighbour : neighbours_) neighbour->open(cascade); // these cells can open their neighbours too
}

// Returns true if this closed cell must open automatically, because the player has opened everything around it.
bool BaseCell::checkOpen() const {
    const bool hasNumber = !hasMine_ && countBomb_ > 0; // the player must open cells with a number
    if (open_ || hasNumber) return false;
    const auto isDone = [](const BaseCell* cell) {
        return cell->open_ || (cell->hasMine_ && cell->checkOnlyClosedBombsAround());
    };
    return std::ranges::all_of(neighbours_, isDone) && std::ranges::any_of(neighbours_, &BaseCell::isOpen);
}

// Returns true if all closed neighbours are mines that are surrounded by open cells.
bool BaseCell::checkOnlyClosedBombsAround() const {
    // Once this is true, it stays true, because open cells never close again.
    if (!enclosed_) enclosed_ = std::ranges::all_of(neighbours_, &BaseCell::isOpenOrSurroundedMine);
    return enclosed_;
}

// Adjacent mines form a group. Returns true if a cell beside the group of this mine is still closed.
bool BaseCell::checkClosedCellAround() const {
    std::vector<const BaseCell*> mineGroup{this}; // grows during the loop
    for (std::size_t i = 0; i < mineGroup.size(); ++i) {
        for (const BaseCell* const neighbour : mineGroup[i]->neighbours_) {
            if (!neighbour->hasMine_ && !neighbour->open_) return true;
            const bool isNewMine = neighbour->hasMine_ && std::ranges::find(mineGroup, neighbour) == mineGroup.end();
            if (isNewMine) mineGroup.push_back(neighbour);
        }
    }
    return false;
}

} // namespace hollyfen
