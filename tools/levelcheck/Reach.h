#pragma once

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <array>
#include <climits>

namespace levelcheck {

constexpr int size = 8;
constexpr int unlimited = INT_MAX;
using Cells = std::array<std::array<bool, size>, size>; // [row][column]

// Finds out which cells new pieces can reach, and where the player can make matches. Only permanent obstacles block the way.
class Reach {
public:
    explicit Reach(const hollyfen::LevelData& level);

    const Cells& fillable() const { return fillable_; } // contains true for each cell that new pieces can reach
    bool isCell(int row, int column) const;
    bool staysBlocked(int row, int column) const;         // true if the cell has an obstacle that matches cannot remove
    bool hasKey(int code) const;                          // true if `keyMap` contains this code
    bool lets(int ingredient, int row, int column) const; // true if this ingredient can enter the field through this cell
    bool leadsOut(int row, int column) const;             // true if an ingredient can get from this cell to an exit

    // Returns how many obstacles of the kind `target` (see CellTarget) the player can remove. Returns `unlimited` if a frog or
    // spider keeps creating these obstacles.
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
    bool hasDropKeys_ = false;
    Cells fillable_{}, covered_{};
};

} // namespace levelcheck
