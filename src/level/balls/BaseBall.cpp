#include "level/balls/BaseBall.h"

#include "base/PivotPoint.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/LevelCodes.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/animations/ShakyItemAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/ExtraValueCounter.h"
#include "level/balls/ingredients/IngredientBall.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/MegaHarvest.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Clock.h"

#include <cmath>

namespace hollyfen {

namespace {

constexpr double moveSeconds = 0.12; // at normal speed
constexpr int jumpHeight = BaseBall::SIZE / 20;
constexpr double shrinkSeconds = 0.25;
constexpr int transformReportDelay = 50; // milliseconds from the start of a transformation until doTransform() reports its end
// Shortest length of a swipe: 1/3 of the piece's size while the finger is moving, and 1/4 when the finger is lifted.
constexpr double swipeDivisorWhileMoving = 3, swipeDivisorAtRelease = 4;

// Returns the subtype of the super vegetable that this vegetable becomes.
int superSubtypeOf(int type) {
    switch (type) {
    case BallType::PUMPKIN: return BaseBall::SUPERBOMB_PUMPKIN;
    case BallType::MELON: return BaseBall::SUPERBOMB_MELON;
    case BallType::WATERMELON: return BaseBall::SUPERBOMB_WATERMELON;
    case BallType::TOMATO: return BaseBall::SUPERBOMB_TOMATO;
    case BallType::PEPPER: return BaseBall::SUPERBOMB_PEPPER;
    case BallType::AUBERGINE: return BaseBall::SUPERBOMB_AUBERGINE;
    default: return BaseBall::SUPERBOMB;
    }
}

} // namespace

BaseBall::BaseBall() {
    if (BubbleField* field = BubbleField::getInstance()) field_ = field->ref();
}
BaseBall::~BaseBall() { reportInterruptedMove(); }

void BaseBall::onCreated() {
    addShadow();
    on(ADDED_TO_STAGE, this, &BaseBall::onFirstDisplay);
}

void BaseBall::dispose() {
    if (isDisposed()) return;
    if (!std::exchange(isDisposing_, true)) onDispose();
    Sprite::dispose();
    reportInterruptedMove();
}

void BaseBall::onDispose() {} // nothing to do: images, tweens, timers and listeners end together with the piece

bool BaseBall::canBeActivated() const { return isSuper() || subtype_ == TIMER_BOMB_WATERMELON || isFlask() || isBox(); }

bool BaseBall::isMovable() const {
    return subtype_ != TIMER_BOMB_WATERMELON && type != BallType::SAND_WORM_ATTACK && type != BallType::SAND_WORM_HOLE;
}

bool BaseBall::isStorage() const { return type == BallType::STORAGE_PART || PieceCode::hasTrait(type, PieceCode::STORAGE); }

bool BaseBall::isSuper() const {
    return (subtype_ >= SUPERBOMB_PUMPKIN && subtype_ <= SUPERBOMB_AUBERGINE) || subtype_ == L_BOMB || subtype_ == T_BOMB;
}

bool BaseBall::isMatchable() const { return PieceCode::hasTrait(type, PieceCode::MATCHES); }
bool BaseBall::hasHitPoints() const { return PieceCode::hasTrait(type, PieceCode::HAS_HIT_POINTS); }

std::string BaseBall::toString() const {
    return (pos_ ? pos_->toString() : "null") + ":" + std::to_string(type) + "_" + (subtype_ ? std::to_string(subtype_) : "00");
}

void BaseBall::setPos(int x, int y) { pos_ = BubblePosition{x, y}; }

void BaseBall::updateView() { setPosition(double(SIZE) * pos_->x, double(SIZE) * pos_->y); }
bool BaseBall::isPositionCorrect() const { return x() == double(SIZE) * pos_->x && y() == double(SIZE) * pos_->y; }

void BaseBall::correctPosition() {
    if (isPositionCorrect()) return;
    setPivot(0, 0);
    setScale(1);
    updateView();
}

void BaseBall::tweenToPosition(double seconds) {
    if (!parent()) return;
    parent()->setIndexOf(*this, parent()->childCount() - 1);
    BubbleMain::levelClock().tween(this, seconds, rt::Ease::InQuad).moveTo(SIZE * pos_->x, SIZE * pos_->y);
}

// -- Actions

void BaseBall::moveTo(int x, int y, double speedFactor, BubbleAction action) {
    runningMove_ = action;
    rt::Tween& tween = rt::clock().tween(this, moveSeconds / speedFactor, rt::Ease::InQuad);
    if (action == BubbleAction::ADD && pos_ == BubblePosition{x, y}) { // the new piece falls in from the cell above
        setAlpha(0);
        setY(this->y() - SIZE);
        tween.alphaTo(1);
    }
    if (pos_->x != x) tween.moveXTo(SIZE * x);
    tween.moveYTo(SIZE * y).onComplete([this, action] { onActionTweenComplete(action); });
    setPos(x, y);
}

void BaseBall::jump(double speedFactor) {
    runningMove_ = BubbleAction::JUMP;
    if (const auto* ingredient = dynamic_cast<IngredientBall*>(this); ingredient && ingredient->isFallen)
        return onActionTweenComplete(BubbleAction::JUMP);
    const double halfTime = moveSeconds / speedFactor / 2;
    rt::clock().tween(this, halfTime, rt::Ease::OutQuad).moveYTo(y() - jumpHeight).onComplete([this, halfTime] {
        rt::clock().tween(this, halfTime, rt::Ease::InQuad).moveYTo(y() + jumpHeight).onComplete([this] {
            finalizeBubbleAction(BubbleAction::JUMP);
        });
    });
}

void BaseBall::onActionTweenComplete(BubbleAction action) {
    if (auto* ingredient = dynamic_cast<IngredientBall*>(this); ingredient && ingredient->isFallen) ingredient->finishFalling();
    finalizeBubbleAction(action);
}

void BaseBall::finalizeBubbleAction(BubbleAction action) {
    if (runningMove_ == action) runningMove_.reset();
    BubbleAnimator::dispatcher().dispatch(
        BubbleActionCompleteEvent(field_, *pos_, sharedPointer<BaseBall>(), action, "finalizeBubbleAction : " + toString()));
}

// If the piece was disposed while it was moving, reports the end of the move, because the turn waits for this report.
void BaseBall::reportInterruptedMove() {
    const auto action = std::exchange(runningMove_, std::nullopt);
    BubbleField* field = BubbleField::getInstance();
    if (!action || !field || field->ref() != field_) return;
    // Wait until the field has finished changing its cells, because BubbleActionCompleteEvent can start the next actions.
    rt::timers().afterMilliseconds(0, field, [field = field_, at = *pos_, action = *action] {
        BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(field, at, nullptr, action, "freed on the way"));
    });
}

void BaseBall::weaken(int delay) {
    if (delay > 0) rt::timers().afterMilliseconds(delay, this, [this] { weaken(0); });
}

void BaseBall::doTransform(int, int subtype, bool report) {
    affectedBySuperPower = false;
    if (report)
        rt::timers().afterMilliseconds(transformReportDelay, BubbleField::getInstance(), [self = sharedPointer<BaseBall>()] {
            self->onActionTweenComplete(BubbleAction::TRANSFORM);
        });
    if (subtype == BallType::INHERIT || subtype == subtype_) return;
    if (pos_ && subtype == TIMER_BOMB_WATERMELON) // the animation of the super watermelon has enlarged the piece
        rt::clock().tween(this, shrinkSeconds, rt::Ease::OutQuad).scaleTo(1).onComplete([this] { correctPosition(); });
    else if (pos_)
        correctPosition();
    hideHint();
    const int old = std::exchange(subtype_, subtype);
    applySubtype(old);
    if (old == BUG_BALL && isSuper() && !transformedByCauldron) levelTargets().addCollectedBug();
}

void BaseBall::applySubtype(int old) {
    // Special vegetables have the image of the plain vegetable. So only a former cherry bomb or bug needs a new image.
    const auto drawAsVegetable = [&] {
        if (old == CHERRY_BOMB || old == BUG_BALL) draw(BallImage::ANIMATION_IDLE);
    };
    switch (subtype_) {
    case SUPERBOMB:
        subtype_ = superSubtypeOf(type);
        drawAsVegetable();
        SoundManager::addPostSound(MSound::TRANSFORM_TO_SUPERBOMB);
        addSuperAura();
        if (MegaHarvest::isActive()) return;
        QuestManager::instance().QueueTrackProgress(QuestEvent::FIVE_IN_LINE, 1);
        QuestManager::instance().queueTrackProgressWinLevel(QuestEvent::COLLECT_SUPER_BALL, 1);
        return;
    case L_BOMB:
    case T_BOMB:
        SoundManager::addPostSound(MSound::TRANSFORM_TO_TL_BOMB);
        if (subtype_ == L_BOMB)
            addLAura();
        else
            addTAura();
        return drawAsVegetable();
    case WORM_TRANFORM_2:
    case WORM_TRANFORM_3:
        stopShaking();
        type = subtype_;
        SoundManager::addPostSound(type == WORM_TRANFORM_2 ? MSound::UPGRADE_WORM : MSound::UPGRADE_BUTTERFLY);
        draw(BallImage::ANIMATION_IDLE);
        return;
    case TIMER_BOMB_WATERMELON: draw(BallImage::ANIMATION_DIE, SUPERBOMB_WATERMELON); return;
    default: draw(BallImage::ANIMATION_IDLE);
    }
}

// -- Display

void BaseBall::onFirstDisplay() {
    off(ADDED_TO_STAGE, this, &BaseBall::onFirstDisplay);
    draw(BallImage::ANIMATION_IDLE);
    if (subtypeWhenFirstShown_ && subtypeWhenFirstShown_ != subtype_)
        doTransform(BallType::INHERIT, subtypeWhenFirstShown_, false);
}

std::shared_ptr<BallImage> BaseBall::draw(const std::string& animation, int subtype) {
    const bool start = animation != BallImage::ANIMATION_IDLE;
    const auto image = rt::make<BallImage>(type, subtype == BallType::INHERIT ? subtype_ : subtype, animation, start, this);
    if (currentImage) currentImage->destroy();
    currentImage = image;
    PivotPoint::center(*image);
    addAt(image, frontAura_ ? indexOf(*frontAura_) : childCount());
    return image;
}

void BaseBall::makeBoring() {
    if (currentImage) currentImage->startAnimation(BallImage::ANIMATION_BORING);
}

// -- Touch

void BaseBall::setMouseDownCallback(TouchCallback callback) {
    mouseDownCallback_ = std::move(callback);
    on(TOUCH, this, &BaseBall::onTouch);
}

void BaseBall::onTouch(rt::TouchEvent& event) {
    if (MegaHarvest::isActive() || !parent()) return;
    if (positionWhenPressed_ && event.moved()) {
        dragOffset_ = dragOffset_ + event.touch.movementIn(*parent());
        if (isSwipe(swipeDivisorWhileMoving)) reportSwipe();
    } else if (positionWhenPressed_ && event.ended()) {
        if (!event.touch.cancelled && isSwipe(swipeDivisorAtRelease)) reportSwipe();
        positionWhenPressed_.reset();
    } else if (event.began() && mouseDownCallback_) {
        mouseDownCallback_(*this, false, 0, 0);
        dragOffset_ = {};
        positionWhenPressed_ = position();
    }
}

bool BaseBall::isSwipe(double part) const {
    return std::abs(dragOffset_.x) > width() / part || std::abs(dragOffset_.y) > height() / part;
}

void BaseBall::reportSwipe() {
    const rt::Point fallen = position() - *std::exchange(positionWhenPressed_, std::nullopt);
    if (fallen.length() > SIZE / 2.0) return; // the piece has fallen away from under the finger
    const bool across = std::abs(dragOffset_.x) > std::abs(dragOffset_.y);
    const int direction = (across ? dragOffset_.x : dragOffset_.y) < 0 ? -1 : 1;
    mouseDownCallback_(*this, true, across ? direction : 0, across ? 0 : direction);
}

} // namespace hollyfen
