#include "level/balls/creatures/ButterflyBall.h"

#include "assets/Root3dAsset.h"
#include "level/LevelPictures.h"
#include "level/balls/BallImage.h"
#include "level/field/BubbleField.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"

namespace hollyfen {

namespace {

constexpr int hatchDelay = 400; // milliseconds that the turn waits while the chrysalis opens
constexpr double flyFrameRate = 30;

} // namespace

void ButterflyBall::doTransform(int type, int subtype, bool report) {
    const bool hatches = subtype == WORM_TRANFORM_3;
    BaseBall::doTransform(type, subtype, report && !hatches);
    if (report && hatches)
        rt::timers().afterMilliseconds(hatchDelay, BubbleField::getInstance(), [self = sharedPointer<ButterflyBall>()] {
            self->onActionTweenComplete(BubbleAction::TRANSFORM);
        });
}

void ButterflyBall::collect(int delay) {
    BaseBall::collect(delay);
    if (delay > 0 || type != BallType::WORM) return;
    QuestManager::instance().QueueTrackProgress(QuestEvent::BUTTER_FLY, 1, BallType::WORM);
    const auto opening = currentImage ? std::dynamic_pointer_cast<rt::FrameClip>(currentImage->mcCurrent_) : nullptr;
    if (opening && opening->playing())
        opening->on(rt::FrameClip::COMPLETE, this, &ButterflyBall::flapWings);
    else
        flapWings();
}

void ButterflyBall::flapWings() {
    if (const auto image = std::exchange(currentImage, nullptr)) image->destroy();
    const auto wings = add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "fly"), flyFrameRate));
    const rt::Point middle = wings->localBounds().centre();
    wings->setPivot(middle.x, middle.y);
    wings->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    wings->setPosition(SIZE / 2.0, SIZE / 2.0);
    rt::clock().add(*wings);
}

} // namespace hollyfen
