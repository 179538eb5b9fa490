#pragma once

#include "data/LevelData.h"

#include <array>
#include <functional>

namespace levelcheck {

constexpr int size = 8;
using Cells = std::array<std::array<bool, size>, size>; // [row][column]

// Where pieces and matches can get to in a level, whatever falls: what wears away counts as gone, what stays for ever does not.
class Reach {
public:
    explicit Reach(const hollyfen::LevelData& level);

    const Cells& fillable() const { return fillable_; } // a new piece can come to rest here sooner or later
    bool isCell(int row, int column) const;
    bool staysBlocked(int row, int column) const; // no booster counted

    // Cells with such a ground code on which a line of three can lie, or with such an overlay that one can lie beside.
    int matchable(const std::function<bool(int ground)>& test) const;
    int clearable(const std::function<bool(int overlay)>& test) const;

private:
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
