#pragma once

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <array>
#include <climits>

namespace levelcheck {

constexpr int size = 8;
constexpr int unlimited = INT_MAX;
using Cells = std::array<std::array<bool, size>, size>; // [row][column]

// Where pieces and matches can get to in a level, whatever falls: what wears away or leaves counts as gone, what stays for ever
// does not.
class Reach {
public:
    explicit Reach(const hollyfen::LevelData& level);

    const Cells& fillable() const { return fillable_; } // a new piece can come to rest here sooner or later
    bool isCell(int row, int column) const;
    bool staysBlocked(int row, int column) const; // no booster counted
    bool hasKey(int code) const;
    bool lets(int ingredient, int row, int column) const; // come in here
    bool leadsOut(int row, int column) const;             // an ingredient can get from here to where it leaves

    // How many of a cell target can be had: glass on which a line of three can lie, overlays that one can lie beside.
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
