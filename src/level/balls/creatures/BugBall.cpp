#include "level/balls/creatures/BugBall.h"

#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/balls/BallImage.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/BugBallActionManager.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr int upwards = 0; // degrees
constexpr double climbSeconds = 0.5, grownScale = 1.2;

constexpr double minFlightSeconds = 0.2, secondsPerPixel = 0.001, flightSlowdown = 1.7;
// While the bug flies to the counter, it first grows quickly to `grownScale`, and then slowly to `scaleAtArrival`.
constexpr double quickGrowthTimeShare = 0.3, scaleAtArrival = 1.3;
constexpr rt::Point offsetFromClock{30, 0};
constexpr double trailChance = 0.6;
constexpr int delayAfterAttack = 500; // milliseconds

BubbleField& field() { return *BubbleField::getInstance(); }

// Returns how long the bug flies to the counter, in seconds. For example, a flight over 400 pixels takes about one second.
double flightDuration(double distance) { return (minFlightSeconds + distance * secondsPerPixel) * flightSlowdown; }

} // namespace

// Called when the bug is removed from the field, even if it is still climbing or attacking.
void BugBall::onDispose() {
    // While a bug is climbing or attacking, `actionManager_` is set, and the turn waits for the bug. So report the end now.
    constexpr int delay = 0;
    if (actionManager_) endClimbOrAttack(delay);

    targetCell_ = nullptr;
    onAttackComplete_ = nullptr;
    BaseBall::onDispose();
}

void BugBall::createVisualEffectSpawn() {
    if (parent())
        ParticleManager::createParticles(*parent(), ParticlesPreset::BAD_CLOUD_SPLASH, x() + SIZE / 2.0, y() + SIZE / 2.0);
}

// -- Turn

// Called after each move of the player. The bug climbs one cell. If it was already in the top cell after the previous move, it
// attacks instead: it flies to the counter of the remaining moves or time. When it arrives there, it calls `onAttackComplete`,
// which takes all of them from the player.
void BugBall::climbOrAttack(std::function<void()> onAttackComplete) {
    // A new bug rests in its first turn.
    const bool isNew = age_ == 0;
    const bool isActing = actionManager_.get() != nullptr; // this pointer is only set during a climb or an attack
    if (isNew || isActing) return;

    // Attack if the bug has stayed in the top cell since the previous move.
    const bool staysOnTop = wasInTopCell_ && isInTopCell();
    wasInTopCell_ = isInTopCell();
    if (staysOnTop) {
        onAttackComplete_ = std::move(onAttackComplete);
        return attack();
    }

    // Climb if the bug can change places with the piece above it. If not, it stays where it is.
    targetCell_ = cellAbove();
    if (targetCell_ && BubbleCell::isVulnerableToBugMove(*targetCell_)) moveUp();
}

// Returns true if the bug is in the top cell of its column.
bool BugBall::isInTopCell() const {
    const BubbleField::Cells& topCells = field().topCells();
    return std::ranges::find(topCells, &field().getCellByPosition(*pos())) != topCells.end();
}

// Returns the next cell above the bug. Gaps in the field are skipped. Returns null if the bug is in the top cell of its column.
BubbleCell* BugBall::cellAbove() const {
    for (BubbleCell* cell : field().getCellsInDirection(*pos(), upwards))
        if (!cell->isClosed()) return cell;
    return nullptr;
}

void BugBall::beginClimbOrAttack() {
    stopShaking(); // a shake that ended during the flight would replace the image of the flying bug by the idle image
    actionManager_ = &BugBallActionManager::instance();
    actionManager_->startActionBug(weakRef());
}

// Reports the end of the bug's action after `delay` milliseconds. The timer belongs to the BugBallActionManager, because the bug
// is disposed earlier.
void BugBall::endClimbOrAttack(int delay) {
    BugBallActionManager* const manager = std::exchange(actionManager_, nullptr).get();
    rt::timers().afterMilliseconds(delay, manager, [manager, bug = weakRef()] { manager->endActionBug(bug); });
}

// Unfolds or folds the bug's wings, then calls `next`. `state` is one of the animation states in BugBall.h.
void BugBall::moveWings(int state, void (BugBall::*next)()) {
    if (!currentImage) return (this->*next)();
    currentImage->on(BallImage::WINGS_CHANGED, this, [this, next] {
        currentImage->off(BallImage::WINGS_CHANGED, this);
        (this->*next)();
    });
    playAnimation(state);
}

void BugBall::playAnimation(int state) {
    if (currentImage) currentImage->updateIdleImage(type, getSubType(), state);
}

// -- The climb

void BugBall::moveUp() {
    beginClimbOrAttack();
    moveWings(TRANSFORM_STATE, &BugBall::flyUp);
}

// Called when the bug has unfolded its wings to climb one cell. It changes places with the piece above it.
void BugBall::flyUp() {
    playAnimation(FLY_STATE);
    SoundManager::addPostSound(MSound::BUG_MOVE);

    // Exchange the two pieces in the cells. This does not move them on the screen yet.
    BubbleCell& oldCell = field().getCellByPosition(*pos());
    const BallPtr thisBug = sharedPointer<BaseBall>();
    const BallPtr ballAbove = targetCell_->ball();
    targetCell_->setBall(thisBug);
    oldCell.setBall(ballAbove);
    setPos(targetCell_->x, targetCell_->y);

    // Move the other piece down on the screen.
    if (ballAbove) {
        ballAbove->setPos(oldCell.x, oldCell.y);
        ballAbove->tweenToPosition();
    }

    // Move the bug up, in front of all other pieces. On its way, it grows and shrinks again.
    field().add(thisBug);
    PivotPoint::center(*this);
    rt::clock().tween(this, climbSeconds / 2, rt::Ease::OutQuad).scaleTo(grownScale * scaleX()).repeat(2).alternateDirection();
    rt::clock().tween(this, climbSeconds, rt::Ease::InQuad).moveYTo(y() - SIZE).onComplete([this] { land(); });
}

void BugBall::land() {
    PivotPoint::reset(*this);
    updateView();
    wasInTopCell_ = isInTopCell();
    moveWings(TRANSFORM_STATE_TO_IDLE, &BugBall::finishClimb);
}

void BugBall::finishClimb() {
    if (currentImage) currentImage->stopAnimation();
    const auto manager = std::exchange(actionManager_, nullptr);
    manager->endActionBug(weakRef());
}

// -- The attack

void BugBall::attack() {
    beginClimbOrAttack();
    SoundManager::addPostSound(MSound::BUG_MOVE);
    moveWings(TRANSFORM_STATE, &BugBall::takeOff);
}

void BugBall::takeOff() {
    playAnimation(FLY_STATE);
    startFlyAttack();
    SoundManager::addPostSound(MSound::BUG_FLY_ATTACK);
    setTouchable(false);
}

// Called when the bug attacks and has unfolded its wings. It flies to the counter of the player's remaining moves or time.
void BugBall::startFlyAttack() {
    // Find the point where the bug hits the counter.
    rt::Sprite& layer = field().layerTop();
    const rt::Point clockOnStage = GamePanel::instance ? GamePanel::instance->getClockPosition() : rt::Point{};
    const rt::Point target = layer.toLocal(clockOnStage) + offsetFromClock;

    // Move the bug to the top layer, so that it flies in front of everything else.
    PivotPoint::center(*this);
    field().putChildToLayer(*this, layer);
    setVisible(true);
    shadow_->setVisible(false); // otherwise, the shadow would rotate with the bug

    // During the flight, the bug grows: first quickly, then slowly.
    const double seconds = flightDuration((target - position()).length());
    const double scale = scaleX(), quickSeconds = seconds * quickGrowthTimeShare,
                 slowSeconds = seconds * (1 - quickGrowthTimeShare);
    rt::clock().tween(this, quickSeconds, rt::Ease::OutQuad).scaleTo(scale * grownScale).onComplete([this, slowSeconds, scale] {
        rt::clock().tween(this, slowSeconds, rt::Ease::InQuad).scaleTo(scale * scaleAtArrival);
    });

    // Start the flight. The bug flies along a curve, because only its horizontal movement starts slowly. In each game
    // step, updateFlight() turns the bug in the direction in which it has moved since the last step.
    lastPosition_ = position();
    rt::clock().tween(this, seconds, rt::Ease::InQuad).moveXTo(target.x);
    rt::clock().tween(this, seconds).moveYTo(target.y).onUpdate([this] { updateFlight(); }).onComplete([this] {
        burstAtCounter();
    });
}

void BugBall::updateFlight() {
    const rt::Point step = position() - lastPosition_;
    lastPosition_ = position();
    // The images of the animation show the bug flying upwards, so add a quarter turn.
    if (step.length() > 0) setRotation(std::atan2(step.y, step.x) + std::numbers::pi / 2);
    if (rt::visualRandom().chance(trailChance)) ParticleManager::createParticles(*parent(), ParticlesPreset::BAD_CLOUD, x(), y());
}

// Called when an attacking bug has reached the counter of the player's remaining moves or time. The bug takes all of them, and
// bursts.
void BugBall::burstAtCounter() {
    // Show how the bug bursts.
    Log::i("Bug complete attack", pos()->toString());
    SoundManager::addPostSound(MSound::BUG_HIT_COUNTER);
    for (const char* preset :
         {ParticlesPreset::FLASH_RED, ParticlesPreset::BUG_DESTROY_LEG, ParticlesPreset::BUG_DESTROY_WINGLET})
        ParticleManager::createParticles(*parent(), preset, x(), y());

    // The bug's cell is now empty.
    field().getCellByPosition(*pos()).setBall(nullptr);

    // Take the remaining moves or time from the player.
    if (const auto onAttackComplete = std::exchange(onAttackComplete_, nullptr)) onAttackComplete();

    // Let the turn go on after a short pause. This must come before dispose(), which would let it go on without the pause.
    endClimbOrAttack(delayAfterAttack);
    dispose();
}

} // namespace hollyfen
