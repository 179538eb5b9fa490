#include "level/boosters/BoosterWand.h"

#include "level/animations/GroundShake.h"
#include "level/boosters/SkelWand.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {
constexpr int strikeDelayMilliseconds = 2000; // milliseconds
constexpr double shakeScale = 1.01;
} // namespace

// The player has used the magic wand on a cell. Shows a wand that strikes this cell. Then the field removes or damages what is in
// the cell.
void BoosterWand::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target); // remembers the cell; until finish() is called, the player cannot leave the level
    keepScreenFromRotating();           // otherwise, the cell would move away from the wand

    // Show the wand over the cell.
    const auto wand = boosterLayer().add(rt::make<SkelWand>());
    const rt::Point place = pointInBoosterLayer(*target);
    wand->setPosition(place.x, place.y);
    playOnce(*wand, SkelObject::ACTION); // lets it strike, and then removes it

    // After two seconds, the wand hits the cell. The screen shakes, and finish() tells the field to apply the effect.
    rt::timers().afterMilliseconds(strikeDelayMilliseconds, this, [this] {
        shakeGround(BubbleField::getInstance()->toGlobal(cell()->getCenterPoint()), shakeScale);
        finish();
    });
}

} // namespace hollyfen
