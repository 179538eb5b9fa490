#include "level/balls/creatures/SnailBall.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/LevelPictures.h"
#include "level/balls/BallImage.h"
#include "level/balls/storages/StorageSticker.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double cellSize = BaseBall::SIZE, atlasScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
constexpr double idleFrameRate = 18, wrapFrameRate = 30;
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
    clip_ = add(makeOneShotClip("snailIdle", idleFrameRate));
    clip_->on(rt::FrameClip::COMPLETE, this, [clip = clip_.get()] {
        rt::timers().afterMilliseconds(rt::visualRandom().between(0, longestPause), clip, [clip] { clip->play(); });
    });
}

void SnailBall::init(int hitPoints) {
    hitPointsSticker_ = add(rt::make<StorageSticker>(BallType::PUMPKIN));
    // The sticker shows the snail's hit points on a plate. The type PUMPKIN only determines the colour of this number, because
    // the plate replaces the picture of the pumpkin.
    hitPointsSticker_->setPlate(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "snailPlate"));
    hitPointsSticker_->setPosition(stickerPosition.x, stickerPosition.y);
    hitPointsSticker_->setAlpha(stickerAlpha);
    setHitPoints(hitPoints);
}

void SnailBall::setHitPoints(int points) {
    hitPoints_ = std::max(0, points);
    if (!hitPointsSticker_) return;
    hitPointsSticker_->setVisible(hitPoints_ > 0);
    if (hitPoints_ > 0) hitPointsSticker_->setCount(hitPoints_);
}

void SnailBall::collect(int delay) {
    if (delay <= 0 && clip_) {
        const auto wrap = add(makeOneShotClip("snailWrap", wrapFrameRate));
        wrap->setX(clip_->x());
        wrap->setScaleX(clip_->scaleX());
        std::exchange(clip_, nullptr)->dispose();
        if (const auto sticker = std::exchange(hitPointsSticker_, nullptr)) sticker->dispose();
    }
    BaseBall::collect(delay);
}

// -- Crawling

void SnailBall::moveLeft(ArrivalCallback onDone, BubbleCell& cell) {
    turnTo(Facing::Left);
    crawl(bottomRight, topLeft);
    awaitArrival(std::move(onDone), cell);
}

void SnailBall::moveRight(ArrivalCallback onDone, BubbleCell& cell) {
    turnTo(Facing::Right);
    crawl(topLeft, bottomRight);
    awaitArrival(std::move(onDone), cell);
}

void SnailBall::moveUp(ArrivalCallback onDone, BubbleCell& cell) {
    PivotPoint::setToPoint(*this, footPoint);
    const double landed = cell.getZeroPoint().y + footPoint.y;
    hop({{0.05, rt::Ease::Linear, 1.2, 0.8, y()},
         {0.2, rt::Ease::OutQuad, 0.85, 1.5, landed - 0.3 * cellSize},
         {0.2, rt::Ease::InQuad, 1.2, 0.8, landed},
         {0.05, rt::Ease::Linear, 1, 1, landed}});
    awaitArrival(std::move(onDone), cell);
}

void SnailBall::moveDown(ArrivalCallback onDone, BubbleCell& cell) {
    PivotPoint::setToPoint(*this, footPoint);
    const double landed = cell.getZeroPoint().y + footPoint.y;
    hop({{0.05, rt::Ease::Linear, 1.2, 0.8, y()},
         {0.1, rt::Ease::OutQuad, 0.85, 1.2, y() - 0.2 * cellSize},
         {0.3, rt::Ease::InQuad, 1.2, 0.8, landed},
         {0.05, rt::Ease::Linear, 1, 1, landed}});
    awaitArrival(std::move(onDone), cell);
}

void SnailBall::turnTo(Facing facing) {
    const bool mirrored = facing == Facing::Right;
    clip_->setScaleX(mirrored ? -atlasScale : atlasScale);
    clip_->setX(mirrored ? cellSize : 0);
    if (hitPointsSticker_) hitPointsSticker_->setX(mirrored ? cellSize - stickerPosition.x : stickerPosition.x);
}

// Lets the snail crawl to the next cell: first the tail stays and the head moves, then the head stays and the tail follows.
void SnailBall::crawl(rt::Point tail, rt::Point head) {
    PivotPoint::setToPoint(*this, tail);
    rt::clock().tween(this, crawlSeconds / 2).scaleXTo(2).onComplete([this, head] {
        PivotPoint::setToPoint(*this, head);
        rt::clock().tween(this, crawlSeconds / 2).scaleXTo(1);
    });
}

void SnailBall::hop(std::initializer_list<Pose> poses) {
    double start = 0;
    for (const Pose& pose : poses) {
        rt::clock().tween(this, pose.seconds, pose.ease).scaleXTo(pose.scaleX).scaleYTo(pose.scaleY).moveYTo(pose.y).delay(start);
        start += pose.seconds;
    }
}

void SnailBall::awaitArrival(ArrivalCallback onDone, BubbleCell& cell) {
    rt::clock().afterSeconds(crawlSeconds, BubbleField::getInstance(),
                             [self = sharedPointer<SnailBall>(), onDone = std::move(onDone), &cell] {
                                 rt::clock().removeTweens(self.get());
                                 self->setScale(1);
                                 onDone(*self, cell);
                             });
}

} // namespace hollyfen
