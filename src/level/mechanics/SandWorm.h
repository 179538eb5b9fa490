#pragma once

#include "level/LevelState.h"

#include <memory>
#include <vector>

namespace hollyfen {

class BaseBall;
class BubbleCell;
class SandWormCreeper;

// The sand worm chooses a cell with a vegetable that the level asks for. It circles the cell for three moves, closer each time,
// and then eats the piece in it. One move later it leaves a hole and chooses another cell.
class SandWorm : public LevelPart {
public:
    static bool canEat(int type, int subtype);

    void init(); // must be called after the field was created
    void act();  // one step of the worm; sends SAND_WORM_COMPLETE exactly once
    void kill(); // kills the worm; its open holes still close with the next moves
    void destroy();

    bool anyHoleClosed() const { return anyHoleClosed_; } // true if a hole has closed in the last act()
    const BubbleCell* victim() const { return victim_; }
    const SandWormCreeper* creeper() const { return creeper_.get(); }

private:
    struct Square { // in cells
        int left, top, size;
        bool holds(const BubbleCell& cell) const;
    };

    bool chooseVictimIn(const Square& square);
    void chooseVictimAnywhere();
    void chooseAnotherVictim();
    void planFrom(int kept);
    const Square* presentSquare() const;
    void showPresentSquare();
    void creep();
    void ageHoles();
    void eat();
    void retreat();
    void finishAfterClipOf(const BaseBall& piece);
    void finishStep();

    int phase_ = 0; // 0 to 2 circling, 3 eating, 4 retreating
    BubbleCell* victim_ = nullptr;
    std::vector<Square> plan_; // the square that the worm circles in each phase
    bool dead_ = false, anyHoleClosed_ = false;
    std::shared_ptr<SandWormCreeper> creeper_;
};

} // namespace hollyfen
