#include "level/boosters/BoosterWand.h"

#include "level/animations/GroundShake.h"
#include "level/boosters/SkelWand.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {
constexpr int strikeDelayMilliseconds = 2000; // milliseconds
constexpr double shakeScale = 1.01;
} // namespace

void BoosterWand::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target);
    keepScreenFromRotating();
    const auto wand = boosterLayer().add(rt::make<SkelWand>());
    const rt::Point place = pointInBoosterLayer(*target);
    wand->setPosition(place.x, place.y);
    playOnce(*wand, SkelObject::ACTION);
    rt::timers().afterMilliseconds(strikeDelayMilliseconds, this, [this] {
        shakeGround(BubbleField::getInstance()->toGlobal(cell()->getCenterPoint()), shakeScale);
        finish();
    });
}

} // namespace hollyfen
