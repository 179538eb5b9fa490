#pragma once

#include "data/LevelCodes.h"
#include "data/LevelData.h"

#include <array>
#include <climits>

namespace levelcheck {

constexpr int fieldSize = 8;
constexpr int unlimited = INT_MAX;
using Cells = std::array<std::array<bool, fieldSize>, fieldSize>; // [row][column]

// Finds out which cells new pieces can reach, and where the player can make matches. Only permanent obstacles block the way.
class FieldAnalysis {
public:
    explicit FieldAnalysis(const hollyfen::LevelData& level);

    const Cells& reachableCells() const { return reachableCells_; } // contains true for each cell that new pieces can reach
    bool hasCell(int row, int column) const;
    bool staysBlocked(int row, int column) const; // true if the cell has an obstacle that matches cannot remove
    bool hasMarkedCell(int code) const;           // true if `keyMap` contains this code
    bool canIngredientEnter(int ingredient, int row, int column) const;
    bool canReachExit(int row, int column) const;

    // Returns how many obstacles of the kind `target` (see ObstacleToRemove) the player can remove. Returns `unlimited` if a frog
    // or spider keeps creating these obstacles.
    int removableObstacleCount(int target) const;

private:
    const hollyfen::OverlayInfo& overlayAt(int row, int column) const;
    int cellMarkAt(int row, int column) const;
    bool canReachExit(int row, int column, Cells& seen) const;
    void findReachableCells();
    void findRemovableOverlays();
    bool canUncover(int row, int column) const; // false if the player cannot remove the cell's breakable overlay
    bool isPieceEntrance(int row, int column) const;
    bool canPiecesSlideInto(int row, int column) const;
    void markReachable(int row, int column);
    bool canMatchAt(int row, int column) const;
    bool isCreatedByAnimal(int target) const;

    const hollyfen::LevelData& level_;
    bool hasMarkedEntrances_ = false;
    Cells reachableCells_{}, removableOverlays_{};
};

} // namespace levelcheck
