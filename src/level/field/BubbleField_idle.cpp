#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

// Now and then, starts the animation "boring" of a random piece, in which the piece would show that it is bored. At present, the
// player sees no difference, because the game has no images for this animation.
namespace hollyfen {

namespace {
constexpr double boredAnimationChance = 0.05;
}

void BubbleField::startBoringMode() { on(FRAME, this, &BubbleField::onFrame); }

void BubbleField::onFrame() {
    if (rt::visualRandom().chance(boredAnimationChance)) makeRandomItemBoring();
}

// Called now and then. Starts the animation "boring" of a random piece.
void BubbleField::makeRandomItemBoring() {
    // Make a list of all plain vegetables and worms that play no other animation.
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

    // Choose one of them.
    const auto chosen = std::size_t(rt::visualRandom().integerBelow(int(idleBalls.size())));
    idleBalls[chosen]->makeBoring();
}

} // namespace hollyfen
