#include "level/boosters/BoosterHand.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "data/BallPrimeType.h"
#include "level/BubbleMain.h"
#include "level/LevelPictures.h"
#include "level/balls/BallCreator.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/boosters/BoosterCursor.h"
#include "level/field/BubbleField.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr double grabFrameRate = 15;
constexpr int holdingFrame = 15;
constexpr double growBackSeconds = 0.5, glideSeconds = 0.4;
constexpr double rotationOfBall = -20 * std::numbers::pi / 180;
constexpr double carriedScale = 1.1, superScale = 1.2, leftBehindAlpha = 0.5;
constexpr double shrinkSeconds = 0.3, growSeconds = 0.2, settleSeconds = 0.1; // the steps of lifting a piece
constexpr double pulseScale = 1.1, pulseSeconds = 0.8;

struct ReadyBooster : LevelPart {
    rt::Weak<BoosterHand> booster;
};

rt::Clock& levelClock() { return BubbleMain::levelClock(); }

// Returns a new piece that looks the same. The hand carries this copy.
BallPtr copyPiece(const BaseBall& piece) {
    const int pieceCode = BallPrimeType::fromComplex(piece.type, piece.getSubType()).primeCode; // combines type and subtype
    const BallPtr copy = BallCreator::createBall(pieceCode);
    if (const auto bomb = std::dynamic_pointer_cast<CherryBombBall>(copy))
        bomb->setCountdownTime(static_cast<const CherryBombBall&>(piece).countdownTime());
    copy->currentState = piece.currentState; // the cracks of a box
    // The piece's badge shows the sum of the two extra values.
    copy->setExtraValue(piece.extraValue());
    copy->setExtraValuePermanent(piece.extraValuePermanent());
    copy->setTouchable(false);
    return copy;
}

} // namespace

// The player has tapped a cell. This booster swaps the pieces of two cells, so the player must tap two different cells. A second
// tap on the same cell cancels the booster.
void BoosterHand::chooseNextCell(BubbleCell& cell, BoosterCursor* cursor) {
    Log::add("BoosterHand.step", stateName());
    if (!firstCell_) {
        firstCell_ = &cell;
        grab();
        if (cursor) cursor->setVisible(false); // grab() shows an animated hand instead
    } else if (&cell == firstCell_) {
        state_ = STATE_NEED_DEACTIVATE; // the caller then deselects the booster
    } else {
        secondCell_ = &cell;
        state_ = STATE_READY_TO_USE; // the caller then uses the booster...
        readyBooster() = this;       // ...and BubbleField swaps the pieces of its two cells
    }
}

// Shows a hand that closes over the first cell and lifts its piece. From then on, the hand follows the finger.
void BoosterHand::grab() {
    isBusy_ = true; // finishGrab() ends this state
    holder_ = boosterLayer().add(rt::make<rt::Sprite>());
    holder_->setTouchable(false);
    holder_->setPosition(pointInBoosterLayer(*firstCell_).x, pointInBoosterLayer(*firstCell_).y);
    hand_ = holder_->add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_BOOSTER_HAND, "grab"), grabFrameRate));
    hand_->setPivot(hand_->width() / 3 - 5, hand_->height() / 3); // near the fingers, which hold the piece
    hand_->setScale(SCALE_BOOSTER);
    hand_->setLoop(false);
    levelClock().add(*hand_);
    levelClock()
        .tween(hand_.get(), TIME_GRAB, rt::Ease::InQuad)
        .scaleTo(SCALE_BOOSTER_ON_GRAB * SCALE_BOOSTER)
        .onComplete(this, [this] {
            liftPiece(firstCell_->ball());
            levelClock().tween(hand_.get(), growBackSeconds, rt::Ease::OutQuad).scaleTo(SCALE_BOOSTER).onComplete(this, [this] {
                finishGrab();
            });
        });
    boosterLayer().on(rt::DisplayObject::TOUCH, this, &BoosterHand::followFinger);
}

// Lets the hand lift a copy of the piece. The piece itself stays in its cell.
void BoosterHand::liftPiece(const BallPtr& piece) {
    if (!piece || !piece->parent()) return;
    pieceCopy_ = copyPiece(*piece);
    holder_->addAt(pieceCopy_, 0);
    if (const auto box = std::dynamic_pointer_cast<BoxBall>(pieceCopy_)) box->redraw(); // shows the cracks of the box
    pieceCopy_->setPivot(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);
    piece->setAlpha(0);

    // The copy shrinks, grows and settles. Then the piece becomes half transparent, and the hand begins to pulsate.
    const auto scaleCopy = [this](double scale, double seconds) -> rt::Tween& {
        return levelClock().tween(pieceCopy_.get(), seconds, rt::Ease::InQuad).scaleTo(scale);
    };
    levelClock()
        .tween(pieceCopy_.get(), shrinkSeconds, rt::Ease::OutQuad)
        .scaleTo(SCALE_BALL_DOWN * (piece->isSuper() ? superScale : 1))
        .rotateTo(rotationOfBall)
        .onComplete(this, [this, piece, scaleCopy] {
            scaleCopy(SCALE_BALL_UP, growSeconds).onComplete(this, [this, piece, scaleCopy] {
                scaleCopy(carriedScale, settleSeconds).onComplete(this, [this, piece] {
                    piece->setAlpha(leftBehindAlpha);
                    rt::Tween& pulse = levelClock().tween(holder_.get(), pulseSeconds, rt::Ease::InQuad);
                    pulse.scaleTo(pulseScale).repeatForever().alternateDirection();
                });
            });
        });
}

void BoosterHand::finishGrab() {
    isBusy_ = false;
    levelClock().remove(*hand_);
    hand_->goToFrame(holdingFrame);
}

// Over the field, the hand glides to the cell under the finger. Outside the field, it glides to the finger itself.
void BoosterHand::followFinger(rt::TouchEvent& event) {
    const bool isGrabbingPiece = isBusy_, areBothCellsChosen = secondCell_ != nullptr;
    if (isGrabbingPiece || areBothCellsChosen) return;
    const BubbleCell* cell = BubbleField::getInstance()->getCellByCoords(event.touch.globalPosition);
    if (cell && cell->isClosed()) cell = nullptr;
    const bool isStillInSameCell = cell && cell == cellUnderFinger_;
    if (isStillInSameCell) return;
    cellUnderFinger_ = cell;
    const rt::Point to = cell ? pointInBoosterLayer(*cell) : event.touch.positionIn(boosterLayer());
    levelClock().remove(glideTween_);
    glideTween_ =
        levelClock().tween(holder_.get(), glideSeconds, rt::Ease::OutQuad).moveTo(int(to.x), int(to.y)).shared_from_this();
}

// Lets the hand disappear over the second cell. Then finish() sends the event COMPLETE, and BubbleField swaps the pieces of the
// two cells. The parameter is not needed, because the player has already chosen both cells.
void BoosterHand::applyToCell(BubbleCell*) {
    beginPlay(); // until finish() is called, the player cannot leave the level
    levelClock().remove(glideTween_);
    holder_->setPosition(pointInBoosterLayer(*secondCell_).x, pointInBoosterLayer(*secondCell_).y);
    upCursor(); // moves the hand in front of everything else
    levelClock().tween(hand_.get(), TIME_HIDE, rt::Ease::InQuad).alphaTo(0).scaleTo(SCALE_BOOSTER / 2).onComplete(this, [this] {
        Log::add("BoosterHand.destruct ");
        finish();
    });
}

rt::Weak<BoosterHand>& BoosterHand::readyBooster() { return levelPart<ReadyBooster>().booster; }

void BoosterHand::upCursor() {
    if (holder_) boosterLayer().add(holder_);
}

void BoosterHand::beforeRelease() {
    Log::add("BoosterHand.clean ");
    SeveralStepBooster::beforeRelease();
    if (holder_) holder_->dispose();
    if (!BubbleField::getInstance()) return; // the level has ended, so the cells no longer exist
    for (const BubbleCell* const cell : {firstCell_, secondCell_})
        if (cell && cell->ball()) cell->ball()->setAlpha(1); // liftPiece() has made the piece transparent
}

} // namespace hollyfen
