#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

// Sets the animation of random idle pieces to "boring". This animation has no images, so the pieces keep their normal picture.
namespace hollyfen {

namespace {
constexpr double fidgetsPerFrame = 0.05;
}

void BubbleField::startBoringMode() { on(FRAME, this, &BubbleField::onFrame); }

void BubbleField::onFrame() {
    if (rt::visualRandom().chance(fidgetsPerFrame)) makeRandomItemBoring();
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
    if (!idle.empty()) idle[std::size_t(rt::visualRandom().below(int(idle.size())))]->makeBoring();
}

} // namespace hollyfen
