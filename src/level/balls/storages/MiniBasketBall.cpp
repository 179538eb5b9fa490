#include "level/balls/storages/MiniBasketBall.h"

#include "base/PivotPoint.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"

#include <numbers>

namespace hollyfen {

namespace {

using std::numbers::pi;

constexpr double cellSize = BaseBall::SIZE;
constexpr rt::Point footPoint{cellSize / 2, 0.8 * cellSize}; // the basket rocks around this point
constexpr double leapScale = 1.2, tipAngle = 0.4 * pi;
constexpr double spillWidth = 3 * cellSize, spillDepth = 5 * cellSize, spiltScale = 0.2, spiltAlpha = 0.5;

} // namespace

BasketBall::Layout MiniBasketBall::layout() const {
    return {.backTexture = "miniBasket_back",
            .frontTexture = "miniBasket_front",
            .stickersPosition = {cellSize / 2, 0.85 * cellSize},
            .itemsPosition = {cellSize / 2, -cellSize / 2},
            .starsPosition = {cellSize / 2, 0}};
}

// All collected vegetables fall out of the basket, so the player has to collect them again.
void MiniBasketBall::overturn() {
    BubbleField* const field = BubbleField::getInstance();
    if (!field || isFull() || overturnInProcess_) return;
    overturnInProcess_ = true;
    leap(*field);
    tipOver();
    while (basketItems_->childCount() > 0) {
        rt::DisplayObject& vegetable = *basketItems_->childList().back();
        field->putChildToLayer(vegetable, field->layerTop()); // also removes the vegetable from the basket
        spill(vegetable);
    }
    resetCounters();
}

// Lets the basket jump up and fall back into its cell.
void MiniBasketBall::leap(BubbleField& field) {
    // Remember the basket's place in the drawing order, and restore this place after the leap. Otherwise, the basket would hide
    // snow or swamp that appears later in its cell.
    const int depth = field.indexOf(*this);
    field.putChildToLayer(*this, field.layerTop());
    const auto land = [this, &field, depth] {
        const int frontmost = field.childCount(); // can be less than `depth` if other pieces have disappeared since then
        field.putChildToLayer(*this, field.layerBalls(), std::min(depth, frontmost));
    };
    PivotPoint::setToPoint(*this, footPoint); // from now on, y() is the height of the basket's foot
    const double cellTop = cellSize * pos()->y;
    const double footInAir = cellTop, footOnGround = cellTop + footPoint.y;
    rt::clock()
        .tween(this, 0.1 * OVERTURN_TIME, rt::Ease::OutQuad)
        .scaleTo(leapScale)
        .moveYTo(footInAir)
        .onComplete([this, footOnGround, land] {
            rt::clock().tween(this, 0.3 * OVERTURN_TIME, rt::Ease::OutBounce).scaleTo(1).moveYTo(footOnGround).onComplete(land);
        });
}

void MiniBasketBall::tipOver() {
    rt::clock().tween(this, 0.2 * OVERTURN_TIME).rotateTo(tipAngle).onComplete([this] {
        rt::clock().tween(this, 0.8 * OVERTURN_TIME, rt::Ease::OutElastic).rotateTo(0).onComplete([this] {
            rt::clock().removeTweens(this);
            overturnInProcess_ = false;
        });
    });
}

// Lets the vegetable fly up a little and then fall down, while it rotates and moves to the right.
void MiniBasketBall::spill(rt::DisplayObject& vegetable) {
    rt::Random& chance = rt::visualRandom();
    const double startY = vegetable.y();
    vegetable.setTouchable(false);
    rt::clock().removeTweens(&vegetable); // the vegetable may still be dropping into the basket
    rt::clock()
        .tween(&vegetable, DROP_OUT_TIME)
        .moveXTo(vegetable.x() + chance.between(0, spillWidth))
        .rotateTo(chance.between(2 * pi, 4 * pi));
    rt::clock()
        .tween(&vegetable, chance.between(0.1, 0.3) * DROP_OUT_TIME, rt::Ease::OutQuad)
        .moveYTo(startY - chance.between(cellSize / 2, cellSize))
        .onComplete([&vegetable, startY] {
            rt::clock()
                .tween(&vegetable, 0.9 * DROP_OUT_TIME, rt::Ease::InQuad)
                .moveYTo(startY + spillDepth)
                .scaleTo(spiltScale)
                .alphaTo(spiltAlpha)
                .onComplete([&vegetable] { vegetable.dispose(); });
        });
}

} // namespace hollyfen
