#pragma once

#include "level/field/CellGrid.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Owner.h"

#include <string>
#include <vector>

namespace hollyfen {

class BubbleField;

// Finds a possible move, and shows it when the player hesitates. It belongs to its field.
class BubbleSuggest : public rt::Owner {
public:
    static constexpr int ANIMATION_TIMEOUT = 5000; // milliseconds
    using Cells = std::vector<BubbleCell*>;

    explicit BubbleSuggest(BubbleField& field) : field_(field) {}
    void destructor();
    void startTimer(int delay = 0);                     // milliseconds; 0 = ANIMATION_TIMEOUT
    void showSoon();                                    // or as soon as the field opens
    void showIfDue();                                   // it has opened
    void stopTimer();                                   // hides the hint too
    void finishAnimation();                             // hides the hint
    static bool hasCombinations(const CellGrid& cells); // a ready line of three
    Cells getSuggestedComboCells(); // the piece to move and the two that it joins; empty when there is no move
    void setCache(Cells cells);     // makes them the suggestion until the field changes

private:
    void startAnimation();
    Cells search() const;
    std::string getCurrentFieldHash() const;

    BubbleField& field_;
    Cells cache_;
    std::string cachedHash_;
    rt::TimerId timer_ = 0;
    bool isDue_ = false; // it waits for the field to open
};

} // namespace hollyfen
