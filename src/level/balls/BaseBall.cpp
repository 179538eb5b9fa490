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
constexpr int delayAfterTransform = 50; // milliseconds from the start of a transformation until doTransform() reports its end
// Shortest length of a swipe: 1/3 of the piece's size while the finger is moving, and 1/4 when the finger is lifted.
constexpr double swipeSensitivityDuringTouch = 3, swipeSensitivityAtRelease = 4;

// Called when a vegetable becomes a super vegetable, for example because five of them form a line. Returns its new subtype. For
// example, a tomato becomes a super tomato.
int superVegetableOf(int type) {
    switch (type) {
    case BallType::PUMPKIN: return BaseBall::SUPERBOMB_PUMPKIN;
    case BallType::MELON: return BaseBall::SUPERBOMB_MELON;
    case BallType::WATERMELON: return BaseBall::SUPERBOMB_WATERMELON;
    case BallType::TOMATO: return BaseBall::SUPERBOMB_TOMATO;
    case BallType::PEPPER: return BaseBall::SUPERBOMB_PEPPER;
    case BallType::AUBERGINE: return BaseBall::SUPERBOMB_AUBERGINE;
    default: return BaseBall::SUPERBOMB; // not a vegetable
    }
}

} // namespace

BaseBall::BaseBall() {
    if (BubbleField* field = BubbleField::getInstance()) field_ = field->weakRef();
}
BaseBall::~BaseBall() { reportInterruptedMove(); }

void BaseBall::onCreated() {
    addShadow();
    on(ADDED_TO_STAGE, this, &BaseBall::onFirstDisplay);
}

void BaseBall::dispose() {
    if (isDisposed()) return;
    const bool isFirstCall = !std::exchange(isDisposing_, true);
    if (isFirstCall) onDispose();
    if (isDisposed()) return; // onDispose() can lead to a second call of this function, which has then done the rest
    Sprite::dispose();
    reportInterruptedMove(); // otherwise, the turn would wait for this piece forever
}

void BaseBall::onDispose() {} // nothing to do: images, tweens, timers and listeners end together with the piece

bool BaseBall::canBeActivated() const { return isSuper() || subtype_ == TIMER_BOMB_WATERMELON || isFlask() || isBox(); }

bool BaseBall::isMovable() const {
    return subtype_ != TIMER_BOMB_WATERMELON && type != BallType::SAND_WORM_ATTACK && type != BallType::SAND_WORM_HOLE;
}

bool BaseBall::isStorage() const {
    return type == BallType::STORAGE_PART || PieceInfo::hasTrait(type, PieceInfo::COLLECTS_PIECES);
}

bool BaseBall::isSuper() const {
    return (subtype_ >= SUPERBOMB_PUMPKIN && subtype_ <= SUPERBOMB_AUBERGINE) || subtype_ == L_BOMB || subtype_ == T_BOMB;
}

bool BaseBall::isMatchable() const { return PieceInfo::hasTrait(type, PieceInfo::MATCHABLE); }
bool BaseBall::hasHitPoints() const { return PieceInfo::hasTrait(type, PieceInfo::HAS_HIT_POINTS); }

std::string BaseBall::toString() const {
    return (pos_ ? pos_->toString() : "null") + ":" + std::to_string(type) + "_" + (subtype_ ? std::to_string(subtype_) : "00");
}

void BaseBall::setPos(int x, int y) { pos_ = BubblePosition{x, y}; }

bool BaseBall::isPositionCorrect() const { return x() == double(SIZE) * pos_->x && y() == double(SIZE) * pos_->y; }
void BaseBall::updateView() { setPosition(double(SIZE) * pos_->x, double(SIZE) * pos_->y); }

// Called when an effect may have changed the position and the size of the piece. Puts the piece back into its cell, in its normal
// size.
void BaseBall::correctPosition() {
    // Effects that change the size also change the position: it is then the middle of the piece, not its top left corner.
    if (isPositionCorrect()) return;

    setPivot(0, 0); // from now on, the position is the top left corner again
    setScale(1);
    updateView(); // moves the piece to its cell
}

void BaseBall::tweenToPosition(double seconds) {
    if (!parent()) return;
    parent()->setIndexOf(*this, parent()->childCount() - 1); // moves in front of all other pieces
    BubbleMain::levelClock().tween(this, seconds, rt::Ease::InQuad).moveTo(SIZE * pos_->x, SIZE * pos_->y);
}

// -- Actions

// Called when the piece is swapped or falls, and when a new piece drops into the field. Moves the piece to the cell in column `x`
// and row `y`, with an animation.
// - speedFactor: 2 is twice as fast as normal
// - action: ADD for a new piece, otherwise MOVE
void BaseBall::moveTo(int x, int y, double speedFactor, BubbleAction action) {
    currentMovement_ = action; // the turn now waits until the piece reports the end of this action
    rt::Tween& tween = rt::clock().tween(this, moveSeconds / speedFactor, rt::Ease::InQuad);

    // A new piece is already in its cell. Let it start one cell higher, and become visible while it falls.
    const bool isNewPiece = action == BubbleAction::ADD;
    if (isNewPiece) {
        setAlpha(0);
        setY(this->y() - SIZE);
        tween.alphaTo(1);
    }

    // Move the piece on the screen. At the end, report that the action has ended.
    if (pos_->x != x) tween.moveXTo(SIZE * x);
    tween.moveYTo(SIZE * y).onComplete([this, action] { onActionTweenComplete(action); });

    // Store the new cell already now. This must come last, because the lines above need the old cell.
    setPos(x, y);
}

// Called when the piece has fallen and landed. Lets it bounce a little. The turn waits until finalizeBubbleAction() reports the
// end of this jump.
void BaseBall::jump() {
    currentMovement_ = BubbleAction::JUMP;

    // An ingredient, for example a flask, leaves the field when it reaches an exit. Then it flies to its counter and does not
    // bounce.
    auto* const ingredient = dynamic_cast<IngredientBall*>(this);
    const bool isAtExit = ingredient && ingredient->isFallen;
    if (isAtExit) {
        ingredient->finishFalling(); // starts the flight
        return finalizeBubbleAction(BubbleAction::JUMP);
    }

    // Move the piece up, and then down again.
    constexpr double halfTime = moveSeconds / 2;
    rt::clock().tween(this, halfTime, rt::Ease::OutQuad).moveYTo(y() - jumpHeight).onComplete([this] {
        rt::clock().tween(this, halfTime, rt::Ease::InQuad).moveYTo(y() + jumpHeight).onComplete([this] {
            finalizeBubbleAction(BubbleAction::JUMP);
        });
    });
}

// Reports the end of the action. An ingredient that has reached an exit now also flies to its counter.
void BaseBall::onActionTweenComplete(BubbleAction action) {
    auto* const ingredient = dynamic_cast<IngredientBall*>(this);
    if (ingredient && ingredient->isFallen) ingredient->finishFalling();
    finalizeBubbleAction(action);
}

// Reports the end of the action.
void BaseBall::finalizeBubbleAction(BubbleAction action) {
    if (currentMovement_ == action) currentMovement_.reset();
    BubbleAnimator::dispatcher().dispatch(
        BubbleActionCompleteEvent(field_, *pos_, sharedPointer<BaseBall>(), action, "finalizeBubbleAction : " + toString()));
}

BubbleField* BaseBall::ownField() const {
    BubbleField* const runningField = BubbleField::getInstance(); // null if no level is running
    const bool isOwn = runningField && runningField->weakRef() == field_;
    return isOwn ? runningField : nullptr;
}

// Called when the piece is removed. The turn waits until all moving pieces have arrived in their cells. If this piece was still
// on its way, tells the turn not to wait for it any longer.
void BaseBall::reportInterruptedMove() {
    const std::optional<BubbleAction> move = std::exchange(currentMovement_, std::nullopt); // empty if the piece was not moving
    BubbleField* const field = ownField();                                                  // null if the level has ended
    if (!move || !field) return;

    const BallPtr arrivedPiece = nullptr; // the move has ended, but no piece has arrived
    BubbleActionCompleteEvent report(field->weakRef(), *pos_, arrivedPiece, *move, "freed on the way");

    // Send the report a moment later, when the field has finished removing this piece. The report can continue the turn.
    rt::timers().afterMilliseconds(0, field, [report]() mutable { BubbleAnimator::dispatcher().dispatch(report); });
}

void BaseBall::doTransform(int subtype) {
    reportTransformEnd();
    transformWithoutEvent(subtype);
}

void BaseBall::reportTransformEnd() { reportTransformEndAfter(delayAfterTransform); }

void BaseBall::reportTransformEndAfter(int delay) {
    rt::timers().afterMilliseconds(delay, BubbleField::getInstance(),
                                   [self = sharedPointer<BaseBall>()] { self->onActionTweenComplete(BubbleAction::TRANSFORM); });
}

// Changes the subtype of the piece, for example from a plain tomato to an L bomb.
//
// If a turn is running, call doTransform() instead. It also reports the end of the change, because the turn waits for this
// report.
void BaseBall::transformWithoutEvent(int subtype) {
    affectedBySuperPower = false;                                    // from now on, other effects can hit the piece again
    if (subtype == BallType::INHERIT || subtype == subtype_) return; // the piece keeps its subtype

    // Change the subtype and the look of the piece.
    const int oldSubtype = std::exchange(subtype_, subtype);
    returnToCell(); // an effect may have moved or enlarged the piece
    hideHint();     // the piece no longer shakes
    showNewSubtype(oldSubtype);

    // Bugs can be a target of the level. A bug that becomes a bomb counts as a collected bug. It does not count if the player has
    // changed the bug with a potion from a cauldron.
    const bool hasBugBecomeBomb = oldSubtype == BUG_BALL && isSuper();
    if (hasBugBecomeBomb && !transformedByCauldron) levelTargets().addCollectedBug();
}

// Moves the piece back to its cell, in its normal size.
void BaseBall::returnToCell() {
    if (!pos_) return; // the piece is not on the field, but is carried by the booster "hand"
    const bool isSwollen = subtype_ == TIMER_BOMB_WATERMELON; // a super watermelon swells before it becomes a timer bomb
    if (isSwollen)
        rt::clock().tween(this, shrinkSeconds, rt::Ease::OutQuad).scaleTo(1).onComplete([this] { correctPosition(); });
    else
        correctPosition();
}

// Called when the subtype of the piece has changed, for example from a plain tomato to an L bomb. Changes the look of the piece.
void BaseBall::showNewSubtype(int oldSubtype) {
    // Bombs and super vegetables look like plain vegetables with a glow around them. If the piece was a plain vegetable, it only
    // needs the glow. If it was a cherry bomb or had a bug on it, it also needs a new image.
    const bool needsNewImage = oldSubtype == CHERRY_BOMB || oldSubtype == BUG_BALL;
    switch (subtype_) {
    case SUPERBOMB: return becomeSuperVegetable(needsNewImage);
    case L_BOMB:
    case T_BOMB: return becomeBomb(needsNewImage);
    case WORM_TRANFORM_2:
    case WORM_TRANFORM_3: return becomeChrysalisOrButterfly();
    case TIMER_BOMB_WATERMELON: return drawTimerBomb();
    default: draw(BallImage::ANIMATION_IDLE); // the subtype has an image of its own
    }
}

void BaseBall::becomeBomb(bool needsNewImage) {
    SoundManager::addPostSound(MSound::TRANSFORM_TO_TL_BOMB);
    if (subtype_ == L_BOMB)
        addLAura();
    else
        addTAura();
    if (needsNewImage) draw(BallImage::ANIMATION_IDLE);
}

void BaseBall::becomeChrysalisOrButterfly() {
    stopShaking();
    type = subtype_; // matches compare the types, and a chrysalis must not match a worm
    SoundManager::addPostSound(type == WORM_TRANFORM_2 ? MSound::UPGRADE_WORM : MSound::UPGRADE_BUTTERFLY);
    draw(BallImage::ANIMATION_IDLE);
}

// A timer bomb looks like the super watermelon from which it was made.
void BaseBall::drawTimerBomb() {
    draw(BallImage::ANIMATION_IDLE, SUPERBOMB_WATERMELON);
    if (currentImage) currentImage->animateCollect(); // from now on, the piece never shakes as a hint for a move
}

// Called when the piece becomes a super vegetable, for example because five vegetables form a line. `needsNewImage`: true if the
// piece does not look like a plain vegetable yet.
void BaseBall::becomeSuperVegetable(bool needsNewImage) {
    // Set the exact subtype. For example, a tomato becomes a super tomato.
    subtype_ = superVegetableOf(type);

    // Show the vegetable with a glow around it.
    if (needsNewImage) draw(BallImage::ANIMATION_IDLE);
    SoundManager::addPostSound(MSound::TRANSFORM_TO_SUPERBOMB);
    addSuperAura();

    // Count the super vegetable for the player's quests. The bonus round at the end of a level does not count.
    if (MegaHarvest::isActive()) return;
    QuestManager::instance().QueueTrackProgress(QuestEvent::FIVE_IN_LINE, 1); // counts even if the player loses the level
    QuestManager::instance().queueTrackProgressWinLevel(QuestEvent::COLLECT_SUPER_BALL, 1); // counts only if the player wins
}

// -- Display

void BaseBall::onFirstDisplay() {
    off(ADDED_TO_STAGE, this, &BaseBall::onFirstDisplay);
    draw(BallImage::ANIMATION_IDLE);
    const bool hasLateTransform = subtypeWhenFirstShown_ != 0 && subtypeWhenFirstShown_ != subtype_; // see doLateTransform()
    if (hasLateTransform) transformWithoutEvent(subtypeWhenFirstShown_);
}

// Called when the piece is first shown, and when its look changes. Creates a new image of the piece, and removes the old one.
// `subtype`: by default (INHERIT), the piece's own subtype.
std::shared_ptr<BallImage> BaseBall::draw(const std::string& animation, int subtype) {
    // Replace the old image.
    const int shownSubtype = subtype == BallType::INHERIT ? subtype_ : subtype;
    const auto image = rt::make<BallImage>(type, shownSubtype, animation, this);
    if (currentImage) currentImage->destroy();
    currentImage = image;

    // Add the image to the piece. It rotates and grows around its middle. The front part of the glow around a bomb stays in front
    // of the image.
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

// Called when the player touches this piece of the field, for example a tomato. Reports each press and each swipe. The field then
// selects the piece, or swaps it with its neighbour.
void BaseBall::onTouch(rt::TouchEvent& event) {
    if (MegaHarvest::isActive() || !parent()) return; // during the bonus round, the player cannot swap pieces

    if (event.began()) {
        // The player presses the piece. Report this, and begin to measure the movement of the finger.
        constexpr bool swiped = false;
        mouseDownCallback_(*this, swiped, 0, 0); // (0, 0): a press has no direction
        press_ = Press{.piecePosition = position(), .fingerMovement = {}};
    } else if (press_ && event.moved()) {
        // The finger moves. If it has moved far enough, this is a swipe.
        press_->fingerMovement = press_->fingerMovement + event.touch.movementIn(*parent());
        const Press press = *press_;
        if (!isSwipe(press.fingerMovement, swipeSensitivityDuringTouch)) return;
        press_.reset(); // so that the player must press the piece again before the next swipe
        reportSwipe(press);
    } else if (press_ && event.ended()) {
        // The player lifts the finger. Now a shorter movement is enough for a swipe.
        const Press press = *press_;
        press_.reset();
        if (!event.touch.cancelled && isSwipe(press.fingerMovement, swipeSensitivityAtRelease)) reportSwipe(press);
    }
}

// Returns true if the finger has moved far enough for a swipe. With a `sizeDivisor` of 3, a third of the piece's size is enough.
bool BaseBall::isSwipe(rt::Point fingerMovement, double sizeDivisor) const {
    return std::abs(fingerMovement.x) > width() / sizeDivisor || std::abs(fingerMovement.y) > height() / sizeDivisor;
}

// Called when the player has swiped this piece. Tells the field in which direction, so that the field swaps the piece with its
// neighbour.
void BaseBall::reportSwipe(const Press& press) {
    // Ignore the swipe if the piece has fallen away from the finger since the press.
    const bool hasFallenAway = (position() - press.piecePosition).length() > SIZE / 2.0;
    if (hasFallenAway) return;

    // Report the main direction of the finger: 1 is right or down, -1 is left or up. Despite its name, the callback receives
    // presses and swipes.
    constexpr bool swiped = true;
    const auto [x, y] = press.fingerMovement;
    const bool isHorizontal = std::abs(x) > std::abs(y);
    if (isHorizontal)
        mouseDownCallback_(*this, swiped, x < 0 ? -1 : 1, 0);
    else
        mouseDownCallback_(*this, swiped, 0, y < 0 ? -1 : 1);
}

} // namespace hollyfen
