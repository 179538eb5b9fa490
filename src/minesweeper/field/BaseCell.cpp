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
    view_->updateParamView(hasMine_, false, countBomb_);
    if (hasMine_) Log::n("Bomb opened");
    field_.update();
    view_->animateOpen([this, cascade] {
        field_.update();
        if (!cascade || countBomb_ > 0) return;
        for (BaseCell* const neighbour : neighbours_) neighbour->open();
    });
}

bool BaseCell::checkOpen() const {
    if (open_ || (!hasMine_ && countBomb_ > 0)) return false;
    const auto settled = [](const BaseCell* cell) {
        return cell->open_ || (cell->hasMine_ && cell->checkOnlyClosedBombsAround());
    };
    return std::ranges::all_of(neighbours_, settled) && std::ranges::any_of(neighbours_, &BaseCell::isOpen);
}

bool BaseCell::checkOnlyClosedBombsAround() const {
    const auto harmless = [](const BaseCell* cell) { return cell->open_ || (cell->hasMine_ && cell->checkClosedCellAround()); };
    return enclosed_ = enclosed_ || std::ranges::all_of(neighbours_, harmless);
}

bool BaseCell::checkClosedCellAround() const {
    std::vector<const BaseCell*> cluster{this};
    for (std::size_t i = 0; i < cluster.size(); ++i) {
        for (const BaseCell* const neighbour : cluster[i]->neighbours_) {
            if (!neighbour->hasMine_ && !neighbour->open_) return false;
            if (neighbour->hasMine_ && std::ranges::find(cluster, neighbour) == cluster.end()) cluster.push_back(neighbour);
        }
    }
    return true;
}

} // namespace hollyfen
