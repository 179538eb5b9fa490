#pragma once

#include "level/LevelState.h"

#include <memory>
#include <vector>

namespace hollyfen {

class BaseBall;
class BubbleCell;
class SandWormCreeper;

// It chooses a cell with a vegetable that the level asks for, circles it ever closer for three moves and eats what stands there
// then. A move later it leaves a hole and chooses again.
class SandWorm : public LevelPart {
public:
    static bool canEat(int type, int subtype);

    void init(); // when the field stands
    void act();  // ends with exactly one SAND_WORM_COMPLETE
    void kill(); // its holes still close
    void destroy();

    bool anyHoleClosed() const { return anyHoleClosed_; } // in the last act
    const BubbleCell* victim() const { return victim_; }
    const SandWormCreeper* creeper() const { return creeper_.get(); }

private:
    struct Square { // of cells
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
    std::vector<Square> plan_; // by phase
    bool dead_ = false, anyHoleClosed_ = false;
    std::shared_ptr<SandWormCreeper> creeper_;
};

} // namespace hollyfen
