#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class CellView;
class MinerField;

// One cell of the mine field, used for one game. An open cell never closes again. The destructor also disposes the cell's view.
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
    int countBomb() const { return countBomb_; } // number of mines next to this cell
    CellView& view() const { return *view_; }

    void resetToState(bool mine) { mine_ = mine, open_ = false; }
    int setNeighborhoodCells(List neighbours); // returns the number of mines among the neighbours
    void createView(rt::Sprite& container, int coverType);
    void updateView();

    // `cascade`: if there is no mine next to this cell, also open its neighbours when the cover is gone.
    void open(bool cascade = true);
    bool checkOpen() const; // true if the cell's content is certain, so that the field can open it by itself

private:
    // True if every closed neighbour is a mine for which `checkClosedCellAround` is true.
    bool checkOnlyClosedBombsAround() const;
    // True if neither this mine nor any mine connected to it has a closed neighbour without a mine.
    bool checkClosedCellAround() const;

    MinerField& engine_;
    List neighbours_;
    std::shared_ptr<CellView> view_;
    int countBomb_ = 0;
    bool mine_ = false, open_ = false;
    // True if `checkOnlyClosedBombsAround` was true once; cells never close again, so the result stays true.
    mutable bool enclosed_ = false;
};

} // namespace hollyfen
