#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class CellView;
class MinerField;

// One cell of the mine field, for one game. Once open it stays open. Its view goes with it.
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
    int countBomb() const { return countBomb_; } // among its neighbours
    CellView& view() const { return *view_; }

    void resetToState(bool mine) { mine_ = mine, open_ = false; }
    int setNeighborhoodCells(List neighbours); // gives the mines among them
    void createView(rt::Sprite& container, int coverType);
    void updateView();

    void open(bool cascade = true); // with cascade a cell that touches no mine opens its neighbours, once it is uncovered
    bool checkOpen() const;         // nothing is left to guess about it, so that it opens by itself

private:
    bool checkOnlyClosedBombsAround() const; // enclosed: its closed neighbours are all sealed mines
    bool checkClosedCellAround() const;      // sealed: no mine of its cluster has a closed safe neighbour

    MinerField& engine_;
    List neighbours_;
    std::shared_ptr<CellView> view_;
    int countBomb_ = 0;
    bool mine_ = false, open_ = false;
    mutable bool enclosed_ = false; // cells never close again, so once true it stays true
};

} // namespace hollyfen
