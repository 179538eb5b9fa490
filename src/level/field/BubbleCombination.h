#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/BubbleCombinationPattern.h"
#include "level/field/CellGrid.h"

#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// A group of pieces that are collected together: a match, the pieces that a booster removes, or an exploding timer bomb.
struct BubbleCombination {
    static constexpr int TIMER_BOMB_PRIORITY = 1000;

    int ballType = BallType::UNDEFINED;
    std::vector<BubblePosition> cellCoordinates; // for a match, in the same order as the cells of its pattern
    std::vector<BallPtr> balls;                  // the pieces that were in these cells when the combination was found
    int shape = -1;                              // shape of the match, see BubbleCombinationPattern; -1: not a match
    const BubbleCombinationPattern* pattern = nullptr;
    int specialPieceSubtype = -1; // subtype of the special piece that the match creates; -1: none
    std::optional<BubblePosition> generatePosition;
    // Decides what happens if a cell already belongs to an earlier combination. true: only this cell is skipped. false: the whole
    // combination is dropped.
    bool ignoreIntersect = false;
    int priority = -1;
    bool isStrongTriggered = false; // true if the pieces are collected by BubbleField::useBoosterOnBalls(), not by a match
    int x = 0, y = 0;               // for a match, the top left corner of its pattern; otherwise the cell of the first piece

    std::string toString() const;
    // Returns a combination that consists of the timer bomb in this cell, or nullopt if the cell contains no timer bomb.
    static std::optional<BubbleCombination> checkTimerBomb(const CellGrid& cells, int x, int y);
    static void showScoreForCombination(const BubbleCombination& combination);
};

} // namespace hollyfen
