#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class CellView;
class MinerField;

// One cell of the mine field. An open cell never closes again.
class BaseCell {
public:
    using List = std::vector<BaseCell*>;

    BaseCell(MinerField& engine, int column, int row) : x(column), y(row), engine_(engine) {}
    BaseCell(const BaseCell&) = delete;
    ~BaseCell();

    const int x, y;
    std::string getUID() const { return std::to_string(x) + std::to_string(y); }
    bool isBomb() const { return mine_; }
    bool isOpen() const { return open_; }
    bool isClose() const { return !open_; }
    int countBomb() const { return countBomb_; } // returns the number of mines next to this cell
    CellView& view() const { return *view_; }

    void resetToState(bool mine) { mine_ = mine, open_ = false; }
    int setNeighborhoodCells(List neighbours); // returns the number of mines among the neighbours
    void createView(rt::Sprite& container, int coverType);
    void updateView();

    // `cascade`: true to open all neighbours, too, if none of them is a mine
    void open(bool cascade = true);
    // Returns true if all cells around this cell or its group of mines are open.
    bool checkOpen() const;

private:
    // Returns true if each neighbour is open, or is a mine for which checkClosedCellAround() returns true.
    bool checkOnlyClosedBombsAround() const;
    // Only for mines. Returns true if open cells surround the group of adjacent mines.
    bool checkClosedCellAround() const;

    MinerField& engine_;
    List neighbours_;
    std::shared_ptr<CellView> view_;
    int countBomb_ = 0;
    bool mine_ = false, open_ = false;
    // Stays true, because open cells do not close.
    mutable bool enclosed_ = false;
};

} // namespace hollyfen
