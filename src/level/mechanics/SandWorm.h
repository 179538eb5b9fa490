#pragma once

#include "level/LevelState.h"

#include <memory>
#include <vector>

namespace hollyfen {

class BaseBall;
class BubbleCell;
class SandWormCreeper;

// The sand worm creeps around a vegetable that is a target of the level. After three moves, the worm eats the vegetable and
// chooses another vegetable.
class SandWorm : public LevelPart {
public:
    static bool canEat(int type, int subtype);

    void init(); // must be called after the field was created
    void act();  // must be called after each move; sends SAND_WORM_COMPLETE once, when the worm has finished its step
    void kill(); // kills the worm; its holes stay on the field until they close after some moves
    void destroy();

    bool anyHoleClosed() const { return anyHoleClosed_; } // true if a hole has closed during the last act()
    const BubbleCell* victim() const { return victimCell_; }
    const SandWormCreeper* creeper() const { return creeper_.get(); }

private:
    struct Square { // a square area of the field, measured in cells
        int left, top, size;
        bool contains(const BubbleCell& cell) const;
        Square randomSquareInside(int smallerSize, const BubbleCell& cell) const;
    };
    static const Square wholeField;

    bool chooseVictimIn(const Square& square);
    void chooseVictimAnywhere();
    bool chooseVictimNearby();
    void chooseVictimForNextAttack();
    void attackAfterNextMove();
    bool tryToGoBackTo(int earlierPhase);
    void planApproach();
    bool hasCircledInAllSquares() const;
    void moveToCurrentSquare();
    void creep();
    void shrinkHoles();
    void attack();
    std::shared_ptr<BaseBall> swallowVictim();
    void eat();
    void leaveHole();
    void finishAfterClipOf(const BaseBall& piece);
    void finishStep();
    void finishStepOfDeadWorm();

    int phase_ = 0; // 0 to 2: the worm moves in circles around its victim; 3: it eats the victim; 4: it leaves a hole
    BubbleCell* victimCell_ = nullptr;
    std::vector<Square> phaseSquares_; // for each of the phases 0 to 2, the area of the field in which the worm circles
    bool dead_ = false, anyHoleClosed_ = false;
    std::shared_ptr<SandWormCreeper> creeper_;
};

} // namespace hollyfen
