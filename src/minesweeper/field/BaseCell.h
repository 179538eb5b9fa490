#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class CellView;
class MinerField;

// One cell of the mine field. The field creates new cells for each game. An open cell never closes again. The destructor also
// disposes the cell's view.
class BaseCell {
public:
    using Cells = std::vector<BaseCell*>;

    BaseCell(MinerField& engine, int column, int row) : x(column), y(row), field_(engine) {}
    BaseCell(const BaseCell&) = delete;
    ~BaseCell();

    const int x, y;
    std::string getUID() const { return std::to_string(x) + std::to_string(y); }
    bool isBomb() const { return hasMine_; }
    bool isOpen() const { return open_; }
    bool isClose() const { return !open_; }
    int countBomb() const { return countBomb_; } // returns the number of mines next to this cell
    CellView& view() const { return *view_; }

    void resetToState(bool mine) {
        hasMine_ = mine;
        open_ = false;
    }
    int setNeighborhoodCells(Cells neighbours); // returns the number of mines among the neighbours
    void createView(rt::Sprite& container, int coverType);
    void updateView();

    // If `cascade` is true and no mine is next to this cell, all neighbours open too, after the cover has disappeared.
    void open(bool cascade = true);
    void openWithoutCascade() { open(false); } // opens only this cell, never its neighbours
    // Returns true if this closed cell must open automatically, because all cells around it are open. Adjacent mines form a
    // group: they open when all cells around the group are open.
    bool checkOpen() const;

private:
    void onCoverRemoved(bool cascade);
    // Returns true if all closed neighbours are mines that are surrounded by open cells.
    bool checkOnlyClosedBombsAround() const;
    // Must only be called for a mine. This mine and all mines that are connected to it form a group. Returns true if a cell
    // beside the group is still closed.
    bool checkClosedCellAround() const;
    bool isOpenOrSurroundedMine() const { return open_ || (hasMine_ && !checkClosedCellAround()); }

    MinerField& field_;
    Cells neighbours_;
    std::shared_ptr<CellView> view_;
    int countBomb_ = 0;
    bool hasMine_ = false, open_ = false;
    // True if `checkOnlyClosedBombsAround` has returned true once. The result can never become false again, because open cells do
    // not close.
    mutable bool areNeighboursCleared_ = false;
};

} // namespace hollyfen
