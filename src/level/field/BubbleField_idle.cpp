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

void BubbleField::makeRandomItemBoring() {
    Balls idle;
    for (const auto& row : fieldCells_) {
        for (const BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            if (!ball || !ball->currentImage || ball->currentImage->animationType != BallImage::ANIMATION_IDLE) continue;
            if (ball->isPrimitive() || ball->type == BaseBall::WORM_TRANFORM_1) idle.push_back(ball);
        }
    }
    if (!idle.empty()) idle[std::size_t(rt::visualRandom().integerBelow(int(idle.size())))]->makeBoring();
}

} // namespace hollyfen
