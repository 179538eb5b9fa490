#include "level/boosters/BoosterHand.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "data/BallPrimeType.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
#include "level/balls/BallCreator.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/boosters/BoosterCursor.h"
#include "level/field/BubbleField.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr double handFrameRate = 15;
constexpr int closedHandFrame = 15;
constexpr double growBackSeconds = 0.5, glideSeconds = 0.4;
constexpr double rotationOfBall = -20 * std::numbers::pi / 180;
constexpr double carriedScale = 1.1, superScale = 1.2, originalPieceAlpha = 0.5;
constexpr double shrinkSeconds = 0.3, growSeconds = 0.2, settleSeconds = 0.1; // the steps of lifting a piece
constexpr double pulseScale = 1.1, pulseSeconds = 0.8;

struct HandBoosterData : LevelPart {
    rt::Weak<BoosterHand> booster;
};

rt::Clock& levelClock() { return BubbleMain::levelClock(); }

// The booster "hand" takes a piece out of its cell and carries it to another cell. Returns a copy of this piece, which looks the
// same. The hand carries the copy, while the piece itself stays in its cell.
BallPtr copyPiece(const BaseBall& piece) {
    // Create a piece of the same kind. The code combines the type, for example tomato, and the subtype, for example bomb.
    const int pieceCode = BallPrimeType::fromComplex(piece.type, piece.getSubType()).pieceCode;
    const BallPtr copy = BallCreator::createBall(pieceCode);

    // Copy everything else that the player sees: the number on a cherry bomb, the cracks of a box, and the badge with the piece's
    // value. The badge shows the sum of the two extra values.
    if (const auto bomb = std::dynamic_pointer_cast<CherryBombBall>(copy))
        bomb->setCountdownTime(static_cast<const CherryBombBall&>(piece).countdownTime());
    copy->currentState = piece.currentState; // the cracks of a box
    copy->setExtraValue(piece.extraValue());
    copy->setExtraValuePermanent(piece.extraValuePermanent());

    copy->setTouchable(false);
    return copy;
}

} // namespace

// The booster "hand" swaps the pieces of two cells. Called when the player has tapped a cell. The first tap chooses the first
// cell, and the next tap chooses the second cell. A second tap on the first cell cancels the booster. Afterwards, the caller
// reads `state_` to find out what to do.
void BoosterHand::chooseNextCell(BubbleCell& cell, BoosterCursor* cursor) {
    Log::add("BoosterHand.step", stateName());
    if (!firstCell_) {
        // This is the first tap. Show a hand that takes the piece.
        firstCell_ = &cell;
        grabPiece();
        if (cursor) cursor->setVisible(false); // the animated hand replaces the cursor
    } else if (&cell == firstCell_) {
        // The player has tapped the first cell again. The caller now cancels the booster.
        state_ = STATE_NEED_DEACTIVATE;
    } else {
        // The player has chosen both cells. The caller now uses the booster.
        secondCell_ = &cell;
        state_ = STATE_READY_TO_USE;
        readyBooster() = this; // BubbleField finds the booster and its two cells here
    }
}

// Called when the player has tapped the first cell for the booster "hand". Shows a hand that closes over the cell and lifts its
// piece. From then on, the hand follows the finger.
void BoosterHand::grabPiece() {
    isBusy_ = true; // the booster ignores taps until onPieceGrabbed() is called

    // Create a container over the cell. It contains the hand, and later also the piece.
    handContainer_ = boosterLayer().add(rt::make<rt::Sprite>());
    handContainer_->setTouchable(false);
    handContainer_->setPosition(pointInBoosterLayer(*firstCell_).x, pointInBoosterLayer(*firstCell_).y);

    // Create the hand, and let it close once.
    hand_ = handContainer_->add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_BOOSTER_HAND, "grab"), handFrameRate));
    hand_->setPivot(hand_->width() / 3 - 5, hand_->height() / 3); // this point near the fingers is over the middle of the cell
    hand_->setScale(SCALE_BOOSTER);
    hand_->setLoop(false);
    levelClock().add(*hand_); // starts the animation

    // At the same time, the hand shrinks, as if it moved down to the piece. Then it lifts the piece and grows back.
    levelClock()
        .tween(hand_.get(), TIME_GRAB, rt::Ease::InQuad)
        .scaleTo(SCALE_BOOSTER_ON_GRAB * SCALE_BOOSTER)
        .onComplete(this, [this] {
            liftPiece(firstCell_->ball());
            levelClock().tween(hand_.get(), growBackSeconds, rt::Ease::OutQuad).scaleTo(SCALE_BOOSTER).onComplete(this, [this] {
                onPieceGrabbed();
            });
        });

    boosterLayer().on(rt::DisplayObject::TOUCH, this, &BoosterHand::followFinger);
}

// Called when the hand has closed over a piece. The hand lifts a copy of the piece. The piece itself stays in its cell, and
// becomes half transparent.
void BoosterHand::liftPiece(const BallPtr& piece) {
    if (!piece || !piece->parent()) return;

    // Put a copy of the piece behind the hand, and hide the piece itself for a moment.
    pieceCopy_ = copyPiece(*piece);
    handContainer_->addAt(pieceCopy_, 0);
    if (const auto box = std::dynamic_pointer_cast<BoxBall>(pieceCopy_)) box->redraw(); // shows the cracks of the box
    pieceCopy_->setPivot(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);                   // it scales and rotates around its middle
    piece->setAlpha(0);

    // Change the size of the copy in three steps: it shrinks, grows, and then gets the size in which the hand carries it. Each
    // step starts when the previous step has ended.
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
                    // The hand now holds the copy. Show the piece in its cell again, but half transparent.
                    piece->setAlpha(originalPieceAlpha);

                    // From now on, the hand with the copy slowly grows and shrinks again and again.
                    rt::Tween& pulse = levelClock().tween(handContainer_.get(), pulseSeconds, rt::Ease::InQuad);
                    pulse.scaleTo(pulseScale).repeatForever().alternateDirection();
                });
            });
        });
}

void BoosterHand::onPieceGrabbed() {
    isBusy_ = false;
    levelClock().remove(*hand_);
    hand_->goToFrame(closedHandFrame);
}

// The hand holds a piece, and the player must choose the second cell. Called when the player touches the screen or moves the
// finger. The hand follows the finger. Over the field, it always moves to the middle of a cell.
void BoosterHand::followFinger(rt::TouchEvent& event) {
    // The hand only follows the finger after it has taken the piece, and before the player has chosen the second cell.
    const bool isGrabbingPiece = isBusy_, areBothCellsChosen = secondCell_ != nullptr;
    if (isGrabbingPiece || areBothCellsChosen) return;

    // Find the cell under the finger. A closed cell is a hole in the field, and counts as no cell.
    const BubbleCell* cell = BubbleField::getInstance()->getCellByCoords(event.touch.globalPosition);
    if (cell && cell->isClosed()) cell = nullptr;

    // If the finger is still in the same cell, the hand is already there or on its way.
    const bool isStillInSameCell = cell && cell == cellUnderFinger_;
    if (isStillInSameCell) return;
    cellUnderFinger_ = cell;

    // Move the hand to the cell. If there is no cell, move it to the finger.
    const rt::Point to = cell ? pointInBoosterLayer(*cell) : event.touch.positionIn(boosterLayer());
    levelClock().remove(glideTween_); // stops the previous movement
    glideTween_ =
        levelClock().tween(handContainer_.get(), glideSeconds, rt::Ease::OutQuad).moveTo(int(to.x), int(to.y)).shared_from_this();
}

// The booster "hand" swaps the pieces of two cells. Called when the player has chosen both cells. Lets the hand disappear over
// the second cell. Then BubbleField swaps the two pieces. The parameter is not needed, because this object already knows both
// cells.
void BoosterHand::applyToCell(BubbleCell*) {
    markAnimationAsStarted(); // until finish() is called, the player cannot leave the level

    // Put the hand over the second cell, in front of everything else.
    levelClock().remove(glideTween_); // the hand may still be on its way
    handContainer_->setPosition(pointInBoosterLayer(*secondCell_).x, pointInBoosterLayer(*secondCell_).y);
    upCursor(); // "up" means "to the front"

    // Let the hand shrink and fade. Then finish() sends the event COMPLETE, for which BubbleField waits.
    levelClock().tween(hand_.get(), TIME_HIDE, rt::Ease::InQuad).alphaTo(0).scaleTo(SCALE_BOOSTER / 2).onComplete(this, [this] {
        Log::add("BoosterHand.destruct ");
        finish();
    });
}

rt::Weak<BoosterHand>& BoosterHand::readyBooster() { return levelPart<HandBoosterData>().booster; }

void BoosterHand::upCursor() {
    if (handContainer_) boosterLayer().add(handContainer_);
}

void BoosterHand::onShutDown() {
    Log::add("BoosterHand.clean ");
    SeveralStepBooster::onShutDown();
    if (handContainer_) handContainer_->dispose();
    if (!BubbleField::getInstance()) return; // the level has ended, so the cells no longer exist
    for (const BubbleCell* const cell : {firstCell_, secondCell_})
        if (cell && cell->ball()) cell->ball()->setAlpha(1); // liftPiece() has made the piece transparent
}

} // namespace hollyfen
