/*
 * Holds what a piece is, which cell it belongs to and how its actions end. The cell in pos_ and
 * the picture's coordinates are separate: setPos() changes the first, and updateView() or a tween
 * brings the second after it. Moves, jumps and reported transforms end in finalizeBubbleAction(),
 * which tells the BubbleAnimator's dispatcher. The picture is drawn at first display, and a
 * subtype put off until then is applied right after.
 */
#include "games/bubble/balls/BaseBall.h"

#include "games/bubble/BubbleAnimator.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BallImage.h"
#include "games/bubble/balls/ExtraValueCounter.h"
#include "games/bubble/animations/ShakyItemAnimation.h"

namespace hollyfen {

namespace {

constexpr double stepSeconds = 0.12; // one cell at speed 1

// The vegetable's own super piece.
int superOf(int type) {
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
BaseBall::~BaseBall() = default;

void BaseBall::created() { on(ADDED_TO_STAGE, this, &BaseBall::onFirstDisplay); }

void BaseBall::dispose() {
    // A second call stops here, so destruct() runs once for a piece.
    if (disposed()) return;
    destruct();
    Sprite::dispose();
}

void BaseBall::destruct() {}

bool BaseBall::canBeActivated() const {
    return isSuper() || subtype_ == TIMER_BOMB_WATERMELON || isFlask() || isBox();
}

bool BaseBall::isMovable() const {
    return subtype_ != TIMER_BOMB_WATERMELON && type != BallType::SAND_WORM_ATTACK && type != BallType::SAND_WORM_HOLE;
}

bool BaseBall::isStorage() const {
    return type == BallType::BASKET || type == BallType::STORAGE_PART || type == BallType::MINI_BASKET || type == BallType::CAULDRON ||
           type == BallType::PIZZA;
}

bool BaseBall::isSuper() const {
    // The range test needs the vegetables' super pieces to keep consecutive subtype numbers.
    return (subtype_ >= SUPERBOMB_PUMPKIN && subtype_ <= SUPERBOMB_AUBERGINE) || subtype_ == L_BOMB || subtype_ == T_BOMB;
}

bool BaseBall::isMatchable() const {
    if (type == BallType::SAND_WORM_ATTACK || type == BallType::SAND_WORM_HOLE) return false;
    return type != BallType::STORAGE_PART && type != BallType::MINI_BASKET && !isIngredient() && !isGoo() && !isSnail();
}

std::string BaseBall::toString() const {
    // A piece of type 3 with neither cell nor subtype reads null:3_00.
    return (pos_ ? pos_->toString() : "null") + ":" + std::to_string(type) + "_" + (subtype_ ? std::to_string(subtype_) : "00");
}

void BaseBall::setPos(std::uint32_t x, std::uint32_t y) {
    prevPos_ = pos_;
    pos_ = BubblePosition{x, y};
}

void BaseBall::updateView() { setPosition(double(SIZE) * pos_->x, double(SIZE) * pos_->y); }
void BaseBall::tweenToPosition(double) { updateView(); } // Not built yet.
bool BaseBall::isPositionCorrect() const { return x() == double(SIZE) * pos_->x && y() == double(SIZE) * pos_->y; }
void BaseBall::correctPosition() { updateView(); }

// The time depends on the speed alone, not on the distance: 0.12 / 2 = 0.06 s at speed 2. pos_
// changes at once, while the picture is still under way, so the report at the end carries the new
// cell and isPositionCorrect() fails until the piece lands.
void BaseBall::moveTo(std::uint32_t x, std::uint32_t y, double speedFactor, BubbleAction action) { // Not built yet.
    rt::clock().tween(this, stepSeconds / speedFactor, rt::Ease::InQuad).moveTo(SIZE * x, SIZE * y).onComplete([this, action] {
        onActionTweenComplete(action);
    });
    setPos(x, y);
}

void BaseBall::jump(double speedFactor) { // Not built yet.
    rt::clock().after(stepSeconds / speedFactor, this, [this] { finalizeBubbleAction(BubbleAction::JUMP); });
}

void BaseBall::doTransform(int, int subtype, bool report) { // Not built yet.
    affectedBySuperPower = false;
    // Comes before the early return, so the report goes out even when the subtype stays the same.
    // The shared pointer keeps the piece alive for the 50 ms.
    if (report) rt::timers().after(50, BubbleField::getInstance(), [self = shared<BaseBall>()] { self->onActionTweenComplete(BubbleAction::TRANSFORM); });
    if (subtype == BallType::INHERIT || subtype == subtype_) return;
    takeSubtype(subtype, subtype_);
}

void BaseBall::takeSubtype(int subtype, int) {
    // SUPERBOMB on a melon becomes SUPERBOMB_MELON; a type without a super piece of its own keeps
    // SUPERBOMB.
    subtype_ = subtype == SUPERBOMB ? superOf(type) : subtype;
    if (subtype == WORM_TRANFORM_2 || subtype == WORM_TRANFORM_3) type = subtype;
}

void BaseBall::upgrade(int) {}

std::shared_ptr<BallImage> BaseBall::draw(const std::string& animation, int subtype) { // Not built yet.
    currentImage = rt::make<BallImage>(type, subtype == BallType::INHERIT ? subtype_ : subtype, animation, false, this);
    return add(currentImage);
}

void BaseBall::onFirstDisplay() {
    if (displayed_) return;
    displayed_ = true;
    draw(BallImage::ANIMATION_IDLE);
    // Zero means that no late subtype is waiting. With report false, no TRANSFORM is dispatched
    // for this change.
    if (lateSubtype_ && lateSubtype_ != subtype_) doTransform(BallType::INHERIT, lateSubtype_, false);
}

void BaseBall::makeBoring() {}
void BaseBall::setMouseDownCallback(TouchCallback callback) { mouseDownCallback_ = std::move(callback); }
void BaseBall::onTouch(rt::TouchEvent&) {}
void BaseBall::onActionTweenComplete(BubbleAction action) { finalizeBubbleAction(action); }

void BaseBall::finalizeBubbleAction(BubbleAction action) {
    // The event carries *pos_, so setPos() must have run before an action ends.
    BubbleAnimator::dispatcher().dispatch(
        BubbleActionComplete(field_, *pos_, shared<BaseBall>(), action, "finalizeBubbleAction : " + toString()));
}

} // namespace hollyfen
