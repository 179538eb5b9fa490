#pragma once

#include "level/field/CellGrid.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/CallbackOwner.h"

#include <string>
#include <vector>

namespace hollyfen {

class BubbleField;

// Finds a possible move, and shows the move as a hint if the player does nothing for a while.
class BubbleSuggest : public rt::CallbackOwner {
public:
    static constexpr int ANIMATION_TIMEOUT = 5000; // milliseconds
    using Cells = std::vector<BubbleCell*>;

    explicit BubbleSuggest(BubbleField& field) : field_(field) {}
    void cleanUp();
    void startTimer(int delay = ANIMATION_TIMEOUT); // shows the hint after `delay` milliseconds
    void showSoon();                                // shows the hint as soon as the player can move
    void showIfDue();       // shows the hint if showSoon() has requested it; must be called when the player can move
    void stopTimer();       // hides the hint and does not show it later
    void finishAnimation(); // hides the hint
    static bool hasCombinations(const CellGrid& cells); // true if `cells` contains a match
    // Returns the cells of three pieces that one swap would bring into a line. Returns an empty list if no move is possible.
    Cells getSuggestedComboCells();
    void setHintCells(Cells cells); // uses these cells for the hint until the field changes

private:
    void startAnimation();
    Cells findHintCells() const;
    std::string getCurrentFieldHash() const;

    BubbleField& field_;
    Cells hintCells_;
    std::string cachedHash_;
    rt::TimerId timer_ = 0;
    bool isHintDue_ = false; // true if the hint must be shown as soon as the player can move
};

} // namespace hollyfen
