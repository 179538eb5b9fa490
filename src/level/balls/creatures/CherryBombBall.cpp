#include "level/balls/creatures/CherryBombBall.h"

#include "level/animations/CherryBoomAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/creatures/CherryBombFire.h"
#include "level/balls/creatures/CherryBombTimer.h"
#include "level/field/BubbleField.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int longestCountdown = 99;
constexpr rt::Point timerPosition{BaseBall::SIZE - 15, 15}, fusePosition{20, 10};
constexpr int delayAfterExplosion = 1000; // milliseconds

struct CreatedBombCount : LevelPart {
    int count = 0;
};

} // namespace

// BubbleField::createBall() counts each new cherry bomb here. The count goes down when a bomb is collected, transformed or eaten
// by the sand worm. The level limits this number.
int& CherryBombBall::createdCount() { return levelPart<CreatedBombCount>().count; }

// Called when a cherry bomb is created. A cherry bomb is a vegetable with a countdown and a burning fuse. Creates these two
// parts. draw() shows them together with the vegetable.
void CherryBombBall::onCreated() {
    BaseBall::onCreated();
    timer_ = rt::make<CherryBombTimer>();
    timer_->setPosition(timerPosition.x, timerPosition.y);
    fire_ = rt::make<CherryBombFire>();
    fire_->setPosition(fusePosition.x, fusePosition.y);
}

void CherryBombBall::onDispose() {
    defuse();
    BaseBall::onDispose();
}

// Removes the countdown and the burning fuse.
void CherryBombBall::defuse() {
    if (const auto timer = std::exchange(timer_, nullptr)) timer->destroy();
    if (const auto fire = std::exchange(fire_, nullptr)) fire->dispose();
}

void CherryBombBall::setCountdownTime(int moves) {
    countdownTime_ = std::clamp(moves, 0, longestCountdown);
    if (timer_) timer_->setValue(countdownTime_);
}

void CherryBombBall::hideCountdownTimer() {
    if (timer_) timer_->setVisible(false);
}

void CherryBombBall::ignite() {
    if (!fire_ || fire_->isDisposed()) return; // the flame was disposed together with the bomb's previous image
    if (!fire_->parent() && currentImage) currentImage->add(fire_);
    fire_->setVisible(true);
}

void CherryBombBall::extinguish() {
    if (fire_) fire_->setVisible(false);
}

std::shared_ptr<BallImage> CherryBombBall::draw(const std::string& animation, int subtype) {
    auto image = BaseBall::draw(animation, subtype);
    if (timer_) add(timer_);
    ignite();
    return image;
}

void CherryBombBall::transformWithoutEvent(int subtype) {
    const bool keepsSubtype = subtype == CHERRY_BOMB || subtype == BallType::INHERIT;
    if (isCherryBomb() && !keepsSubtype) {
        defuse();
        --createdCount();
    }
    BaseBall::transformWithoutEvent(subtype);
}

void CherryBombBall::collect() {
    BaseBall::collect();
    if (isCherryBomb()) --createdCount();
}

void CherryBombBall::explode() {
    const auto explosion = makeAnimation<CherryBoomAnimation>(BubbleField::getInstance()->getCellByPosition(*pos()));
    explosion->on(CherryBoomAnimation::COMPLETE, this, [this] {
        if (explodeCompleteCallback) rt::timers().afterMilliseconds(delayAfterExplosion, this, explodeCompleteCallback);
    });
    explosion->start();
}

} // namespace hollyfen
