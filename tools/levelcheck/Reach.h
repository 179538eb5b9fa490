#pragma once

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <array>
#include <climits>

namespace levelcheck {

constexpr int size = 8;
constexpr int unlimited = INT_MAX;
using Cells = std::array<std::array<bool, size>, size>; // [row][column]

// Finds the cells of a level that pieces and matches can reach if the right pieces fall. Obstacles that the player can remove are
// ignored; only permanent obstacles block the way.
class Reach {
public:
    explicit Reach(const hollyfen::LevelData& level);

    const Cells& fillable() const { return fillable_; } // true: a new piece can reach this cell
    bool isCell(int row, int column) const;
    bool staysBlocked(int row, int column) const; // true if the cell has an obstacle that matches cannot remove
    bool hasKey(int code) const;
    bool lets(int ingredient, int row, int column) const; // true if this ingredient can enter the field here
    bool leadsOut(int row, int column) const;             // true if an ingredient can reach an exit from here

    // How many cells of this target the player can clear. To clear glass, a line of three must be possible on it; to clear an
    // overlay, beside it.
    int clearable(int target) const;

private:
    const hollyfen::OverlayCode& overlay(int row, int column) const;
    int key(int row, int column) const;
    bool leadsOut(int row, int column, Cells& seen) const;
    void fill();
    void clear();
    bool enters(int row, int column) const;
    bool coveredFromAbove(int row, int column) const;
    bool visit(int row, int column);
    bool inLine(int row, int column) const;

    const hollyfen::LevelData& level_;
    bool dropKeys_ = false;
    Cells fillable_{}, covered_{};
};

} // namespace levelcheck
