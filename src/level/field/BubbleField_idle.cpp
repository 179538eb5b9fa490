#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

// Now and then, sets the animation of a random idle piece to "boring". The player sees no difference, because this animation has
// no images.
namespace hollyfen {

namespace {
constexpr double boringChancePerFrame = 0.05;
}

void BubbleField::startBoringMode() { on(FRAME, this, &BubbleField::onFrame); }

void BubbleField::onFrame() {
    if (rt::visualRandom().chance(boringChancePerFrame)) makeRandomItemBoring();
}

// "Boring" is the animation of a piece that waits for a long time. It has no images, so the player sees no difference.
void BubbleField::makeRandomItemBoring() {
    Balls idleBalls;
    for (const auto& row : fieldCells_) {
        for (const BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            const bool isIdle = ball && ball->currentImage && ball->currentImage->animationType == BallImage::ANIMATION_IDLE;
            if (!isIdle) continue;
            const bool isWorm = ball->type == BaseBall::WORM_TRANFORM_1;
            if (ball->isPrimitive() || isWorm) idleBalls.push_back(ball);
        }
    }
    if (idleBalls.empty()) return;
    const auto chosen = std::size_t(rt::visualRandom().integerBelow(int(idleBalls.size())));
    idleBalls[chosen]->makeBoring();
}

} // namespace hollyfen
