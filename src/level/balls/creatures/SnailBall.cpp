#include "level/balls/creatures/SnailBall.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/balls/storages/StorageSticker.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double cellSize = BaseBall::SIZE, atlasScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
constexpr double idleFrameRate = 18, retreatFrameRate = 30;
constexpr double longestPause = 3000; // milliseconds

constexpr rt::Point stickerPosition{0.7 * cellSize, 0.55 * cellSize}; // a point on the shell of a snail that faces left
constexpr double stickerAlpha = 0.75;

constexpr double crawlSeconds = 0.5;
constexpr rt::Point topLeft{0, 0}, bottomRight{cellSize, cellSize}, footPoint{cellSize / 2, 0.9 * cellSize};

std::shared_ptr<rt::FrameClip> makeOneShotClip(const char* frames, double rate) {
    auto clip = rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, frames), rate);
    clip->setScale(atlasScale);
    clip->setLoop(false);
    rt::clock().add(*clip);
    return clip;
}

} // namespace

// Scale and vertical position of the snail at the end of one part of a hop.
struct SnailBall::Pose {
    double seconds;
    rt::Ease ease;
    double scaleX, scaleY, y;
};

void SnailBall::onCreated() {
    BaseBall::onCreated();
    idleClip_ = add(makeOneShotClip("snailIdle", idleFrameRate));
    idleClip_->on(rt::FrameClip::COMPLETE, this, [clip = idleClip_.get()] {
        rt::timers().afterMilliseconds(rt::visualRandom().between(0, longestPause), clip, [clip] { clip->play(); });
    });
}

// Called when the level starts. Gives the snail its hit points: the number of hits until it is removed. A sticker on its shell
// shows this number.
void SnailBall::init(int hitPoints) {
    // Create the sticker. Normally, it shows a vegetable and a number. Here, a plate replaces the vegetable, so PUMPKIN only
    // determines the colour of the number.
    hitPointsSticker_ = add(rt::make<StorageSticker>(BallType::PUMPKIN));
    hitPointsSticker_->setBackground(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "snailPlate"));
    hitPointsSticker_->setPosition(stickerPosition.x, stickerPosition.y);
    hitPointsSticker_->setAlpha(stickerAlpha);

    setHitPoints(hitPoints); // also shows the number
}

void SnailBall::setHitPoints(int points) {
    hitPoints_ = std::max(0, points);
    if (!hitPointsSticker_) return;
    hitPointsSticker_->setVisible(hitPoints_ > 0);
    if (hitPoints_ > 0) hitPointsSticker_->setCount(hitPoints_);
}

// Called when the snail has lost its last hit point. It withdraws into its shell and leaves the field.
void SnailBall::collect() {
    const bool hasAlreadyWithdrawn = idleClip_ == nullptr;
    if (!hasAlreadyWithdrawn) {
        // Show how the snail withdraws. It still faces in the same direction.
        const auto withdrawal = add(makeOneShotClip("snailWrap", retreatFrameRate));
        withdrawal->setX(idleClip_->x());
        withdrawal->setScaleX(idleClip_->scaleX()); // negative if the snail faces right

        // Remove the normal picture of the snail, and the sticker with the hit points.
        std::exchange(idleClip_, nullptr)->dispose();
        if (const auto sticker = std::exchange(hitPointsSticker_, nullptr)) sticker->dispose();
    }
    BaseBall::collect();
}

// -- Crawling

void SnailBall::moveLeft(ArrivalCallback onDone, BubbleCell& cell) {
    turnTo(Facing::Left);
    animateCrawl(bottomRight, topLeft);
    awaitArrival(std::move(onDone), cell);
}

void SnailBall::moveRight(ArrivalCallback onDone, BubbleCell& cell) {
    turnTo(Facing::Right);
    animateCrawl(topLeft, bottomRight);
    awaitArrival(std::move(onDone), cell);
}

// The snails move after each move of the player. Lets this snail hop up into the next cell, and then calls `onDone`.
void SnailBall::moveUp(ArrivalCallback onDone, BubbleCell& cell) {
    // Keep the snail's foot in its place while the snail changes its shape.
    PivotPoint::setToPoint(*this, footPoint);

    // The four parts of the hop: the snail crouches, jumps a little higher than the cell, lands in the cell, and gets its normal
    // shape again.
    const double landingY = cell.getZeroPoint().y + footPoint.y;
    animateHop({{.seconds = 0.05, .ease = rt::Ease::Linear, .scaleX = 1.2, .scaleY = 0.8, .y = y()},
                {.seconds = 0.2, .ease = rt::Ease::OutQuad, .scaleX = 0.85, .scaleY = 1.5, .y = landingY - 0.3 * cellSize},
                {.seconds = 0.2, .ease = rt::Ease::InQuad, .scaleX = 1.2, .scaleY = 0.8, .y = landingY},
                {.seconds = 0.05, .ease = rt::Ease::Linear, .scaleX = 1, .scaleY = 1, .y = landingY}});

    awaitArrival(std::move(onDone), cell); // calls `onDone` after the hop
}

// The snails move after each move of the player. Lets this snail hop down into the next cell, and then calls `onDone`.
void SnailBall::moveDown(ArrivalCallback onDone, BubbleCell& cell) {
    // Keep the snail's foot in its place while the snail changes its shape.
    PivotPoint::setToPoint(*this, footPoint);

    // The four parts of the hop: the snail crouches, jumps up a little, falls into the cell, and gets its normal shape again.
    const double landingY = cell.getZeroPoint().y + footPoint.y;
    animateHop({{.seconds = 0.05, .ease = rt::Ease::Linear, .scaleX = 1.2, .scaleY = 0.8, .y = y()},
                {.seconds = 0.1, .ease = rt::Ease::OutQuad, .scaleX = 0.85, .scaleY = 1.2, .y = y() - 0.2 * cellSize},
                {.seconds = 0.3, .ease = rt::Ease::InQuad, .scaleX = 1.2, .scaleY = 0.8, .y = landingY},
                {.seconds = 0.05, .ease = rt::Ease::Linear, .scaleX = 1, .scaleY = 1, .y = landingY}});

    awaitArrival(std::move(onDone), cell); // calls `onDone` after the hop
}

void SnailBall::turnTo(Facing facing) {
    const bool mirrored = facing == Facing::Right;
    idleClip_->setScaleX(mirrored ? -atlasScale : atlasScale);
    idleClip_->setX(mirrored ? cellSize : 0);
    if (hitPointsSticker_) hitPointsSticker_->setX(mirrored ? cellSize - stickerPosition.x : stickerPosition.x);
}

// Lets the snail crawl to the next cell: first the tail stays and the head moves, then the head stays and the tail follows.
void SnailBall::animateCrawl(rt::Point tail, rt::Point head) {
    PivotPoint::setToPoint(*this, tail);
    rt::clock().tween(this, crawlSeconds / 2).scaleXTo(2).onComplete([this, head] {
        PivotPoint::setToPoint(*this, head);
        rt::clock().tween(this, crawlSeconds / 2).scaleXTo(1);
    });
}

// Called when the snail hops into the cell above or below. A pose describes the snail's shape and height at the end of one part
// of the hop. Brings the snail into these poses one after the other.
void SnailBall::animateHop(std::initializer_list<Pose> poses) {
    // Create the animations of all parts now. Each one starts when the previous one has ended.
    double startSeconds = 0;
    for (const Pose& pose : poses) {
        rt::clock()
            .tween(this, pose.seconds, pose.ease)
            .scaleXTo(pose.scaleX)
            .scaleYTo(pose.scaleY)
            .moveYTo(pose.y)
            .delay(startSeconds);
        startSeconds += pose.seconds;
    }
}

// Calls `onDone` when the snail has reached `cell`.
void SnailBall::awaitArrival(ArrivalCallback onDone, BubbleCell& cell) {
    rt::clock().afterSeconds(crawlSeconds, BubbleField::getInstance(),
                             [self = sharedPointer<SnailBall>(), onDone = std::move(onDone), &cell] {
                                 rt::clock().removeTweens(self.get());
                                 self->setScale(1);
                                 onDone(*self, cell);
                             });
}

} // namespace hollyfen
