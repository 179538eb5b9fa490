#pragma once

#include "level/LevelState.h"

#include <memory>
#include <vector>

namespace hollyfen {

class BaseBall;
class BubbleCell;
class UndergroundWorm;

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
    const UndergroundWorm* undergroundWorm() const { return undergroundWorm_.get(); }

private:
    struct SquareArea { // a square area of the field, measured in cells
        int left, top, size;
        bool contains(const BubbleCell& cell) const;
        SquareArea randomSquareInside(int smallerSize, const BubbleCell& cell) const;
    };
    static const SquareArea wholeField;

    bool chooseVictimIn(const SquareArea& square);
    void chooseVictimAnywhere();
    bool chooseVictimNearby();
    void chooseVictimForNextAttack();
    void attackAfterNextMove();
    bool chooseVictimForPhase(int earlierPhase);
    void approachVictim();
    bool hasCircledAroundVictim() const;
    void circleInCurrentSquare();
    void creep();
    void shrinkHoles();
    void attack();
    std::shared_ptr<BaseBall> swallowVictim();
    void eat();
    void leaveHoleBehind();
    void finishStepAfterAnimation(const BaseBall& piece);
    void finishStep();
    void finishStepOfDeadWorm();

    int phase_ = 0; // 0 to 2: the worm moves in circles around its victim; 3: it eats the victim; 4: it leaves a hole
    BubbleCell* victimCell_ = nullptr;
    // The area of the field in which the worm circles, for each of the phases 0 to 2.
    std::vector<SquareArea> squaresAroundVictim_;
    bool dead_ = false, anyHoleClosed_ = false;
    std::shared_ptr<UndergroundWorm> undergroundWorm_;
};

} // namespace hollyfen
