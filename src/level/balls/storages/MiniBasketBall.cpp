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
constexpr double leapScale = 1.2, tiltAngle = 0.4 * pi;
constexpr double vegetableScatterWidth = 3 * cellSize, vegetableFallDepth = 5 * cellSize, vegetableEndScale = 0.2,
                 vegetableEndAlpha = 0.5;

} // namespace

BasketBall::Layout MiniBasketBall::layout() const {
    return {.backTexture = "miniBasket_back",
            .frontTexture = "miniBasket_front",
            .stickersPosition = {cellSize / 2, 0.85 * cellSize},
            .itemsPosition = {cellSize / 2, -cellSize / 2},
            .starsPosition = {cellSize / 2, 0}};
}

// A mini basket is a piece that collects vegetables. Called when a bomb or another special piece hits the basket. All collected
// vegetables fall out, so the player has to collect them again.
void MiniBasketBall::overturn() {
    // A full basket keeps its vegetables. A basket that is still tipping over cannot tip over again.
    BubbleField* const field = BubbleField::getInstance();
    if (!field || isFull() || overturnInProcess_) return;
    overturnInProcess_ = true; // until the end of tipOver()

    // Start the animations of the basket: it jumps, and it tips to the side and back.
    leap(*field);
    tipOver();

    // Let all vegetables fall out. They fall in front of the field.
    while (basketItems_->childCount() > 0) {
        rt::DisplayObject& vegetable = *basketItems_->childList().back();
        field->putChildToLayer(vegetable, field->layerTop()); // also removes the vegetable from the basket
        dropFromBasket(vegetable);
    }

    // The basket now needs all its vegetables again.
    resetCounters();
}

// Lets the basket jump up and fall back into its cell. While it is in the air, it is in front of all other pieces.
void MiniBasketBall::leap(BubbleField& field) {
    const int oldIndex = field.indexOf(*this); // the basket's place in the drawing order
    field.putChildToLayer(*this, field.layerTop());
    jumpUpAndLand([this, &field, oldIndex] {
        field.putChildToLayer(*this, field, oldIndex); // behind any snow or swamp that appears later in the basket's cell
    });
}

void MiniBasketBall::jumpUpAndLand(const std::function<void()>& onLanding) {
    PivotPoint::setToPoint(*this, footPoint); // from now on, moveYTo() moves the basket's foot to this height
    const double topOfCell = cellSize * pos()->y, ground = topOfCell + footPoint.y;
    const auto fall = [this, ground, onLanding] {
        rt::clock().tween(this, 0.3 * OVERTURN_TIME, rt::Ease::OutBounce).scaleTo(1).moveYTo(ground).onComplete(onLanding);
    };
    rt::clock().tween(this, 0.1 * OVERTURN_TIME, rt::Ease::OutQuad).scaleTo(leapScale).moveYTo(topOfCell).onComplete(fall);
}

void MiniBasketBall::tipOver() {
    rt::clock().tween(this, 0.2 * OVERTURN_TIME).rotateTo(tiltAngle).onComplete([this] {
        rt::clock().tween(this, 0.8 * OVERTURN_TIME, rt::Ease::OutElastic).rotateTo(0).onComplete([this] {
            rt::clock().removeTweens(this);
            overturnInProcess_ = false;
        });
    });
}

// Called for each vegetable that falls out of the basket. The vegetable flies up a little and then falls down, while it rotates
// and moves to the right. This is only an animation.
void MiniBasketBall::dropFromBasket(rt::DisplayObject& vegetable) {
    rt::Random& chance = rt::visualRandom();
    const double startY = vegetable.y();
    vegetable.setTouchable(false);
    rt::clock().removeTweens(&vegetable); // the vegetable may still be dropping into the basket

    // Move the vegetable to the right, and let it rotate once or twice.
    rt::clock()
        .tween(&vegetable, DROP_OUT_TIME)
        .moveXTo(vegetable.x() + chance.between(0, vegetableScatterWidth))
        .rotateTo(chance.between(2 * pi, 4 * pi));

    // At the same time, move it up by up to one cell. Then let it fall, shrink and fade, and remove it.
    rt::clock()
        .tween(&vegetable, chance.between(0.1, 0.3) * DROP_OUT_TIME, rt::Ease::OutQuad)
        .moveYTo(startY - chance.between(cellSize / 2, cellSize))
        .onComplete([&vegetable, startY] {
            rt::clock()
                .tween(&vegetable, 0.9 * DROP_OUT_TIME, rt::Ease::InQuad)
                .moveYTo(startY + vegetableFallDepth)
                .scaleTo(vegetableEndScale)
                .alphaTo(vegetableEndAlpha)
                .onComplete([&vegetable] { vegetable.dispose(); });
        });
}

} // namespace hollyfen
