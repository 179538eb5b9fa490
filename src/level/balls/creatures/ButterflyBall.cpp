#include "level/balls/creatures/ButterflyBall.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/field/BubbleField.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"

namespace hollyfen {

namespace {

constexpr int hatchDelay = 400; // milliseconds that the turn waits while the chrysalis opens
constexpr double flyFrameRate = 30;

} // namespace

void ButterflyBall::doTransform(int subtype) {
    const bool becomesButterfly = subtype == WORM_TRANFORM_3;
    if (!becomesButterfly) return BaseBall::doTransform(subtype);
    transformWithoutEvent(subtype);
    reportTransformEndAfter(hatchDelay);
}

// Called when the piece is collected. A butterfly then flaps its wings while it flies away.
void ButterflyBall::collect() {
    BaseBall::collect();

    // Matches turn a worm (1) into a chrysalis (2), and then into a butterfly (3). Only a butterfly can fly.
    constexpr int butterfly = WORM_TRANFORM_3;
    if (type != butterfly) return;

    // Count the butterfly for the player's quests.
    QuestManager::instance().QueueTrackProgress(QuestEvent::BUTTER_FLY, 1, butterfly);

    // The piece shows how the butterfly comes out of its chrysalis. If this animation is still playing, wait until it has ended.
    const auto animation = currentImage ? std::dynamic_pointer_cast<rt::FrameClip>(currentImage->mcCurrent_) : nullptr;
    if (animation && animation->playing())
        animation->on(rt::FrameClip::COMPLETE, this, &ButterflyBall::flapWings);
    else
        flapWings();
}

// Called when the butterfly has left its chrysalis. Replaces the image by the animation of a flying butterfly.
void ButterflyBall::flapWings() {
    if (const auto oldImage = std::exchange(currentImage, nullptr)) oldImage->destroy();

    // Show the animation in the middle of the cell.
    const auto wings = add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "fly"), flyFrameRate));
    const rt::Point middle = wings->localBounds().centre();
    wings->setPivot(middle.x, middle.y);
    wings->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    wings->setPosition(SIZE / 2.0, SIZE / 2.0);
    rt::clock().add(*wings); // starts the animation
}

} // namespace hollyfen
