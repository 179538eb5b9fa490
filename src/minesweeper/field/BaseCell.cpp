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

// Opens this cell of the minesweeper field, so that the player sees its number or its mine. If `cascade` is true and no mine is
// next to this cell, the neighbours open too.
void BaseCell::open(bool cascade) {
    if (open_) return;
    open_ = true;

    // Tell the cell's picture what it must show. updateParamView() only stores this. The cell still looks closed, until
    // animateOpen() has removed the cover and draws the cell again.
    constexpr bool isClosed = false;
    view_->updateParamView(hasMine_, isClosed, countBomb_);
    if (hasMine_) Log::n("Bomb opened");

    // Update the score. If a mine is now surrounded by open cells, this call also opens the mine. If this was the last closed
    // mine, the player wins.
    field_.onCellsChanged();

    // Remove the cover with an animation. At its end, onCoverRemoved() opens the neighbours if necessary.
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
    if (!areNeighboursCleared_) areNeighboursCleared_ = std::ranges::all_of(neighbours_, &BaseCell::isOpenOrSurroundedMine);
    return areNeighboursCleared_;
}

// Called for a mine. Mines that lie next to each other form a group. They open by themselves when all cells around the group are
// open. Returns true if a cell around the group is still closed.
bool BaseCell::checkClosedCellAround() const {
    // Start with this mine. The loop adds the other mines of the group to the list, and then also looks at their neighbours.
    std::vector<const BaseCell*> mineGroup{this};
    for (std::size_t i = 0; i < mineGroup.size(); ++i) {
        for (const BaseCell* const neighbour : mineGroup[i]->neighbours_) {
            // This cell lies beside the group and is still closed.
            if (!neighbour->hasMine_ && !neighbour->open_) return true;

            // This mine belongs to the group. Add it, unless it is already in the list.
            const bool isNewMine = neighbour->hasMine_ && std::ranges::find(mineGroup, neighbour) == mineGroup.end();
            if (isNewMine) mineGroup.push_back(neighbour);
        }
    }
    return false;
}

} // namespace hollyfen
