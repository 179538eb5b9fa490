#pragma once

#include "level/boosters/SeveralStepBooster.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

// The hand booster, which swaps the pieces of two cells. The first tap grabs a piece, and the second tap chooses the other cell.
class BoosterHand : public SeveralStepBooster {
public:
    static constexpr double SCALE_BOOSTER = 0.75 / 0.95, SCALE_BOOSTER_ON_GRAB = 0.8;
    static constexpr double TIME_GRAB = 0.2, TIME_HIDE = 0.3; // seconds
    static constexpr double SCALE_BALL_DOWN = 0.6, SCALE_BALL_UP = 1.2;

    static rt::Weak<BoosterHand>& readyBooster(); // the booster for which the player has chosen both cells; null: none
    BubbleCell* firstCell() const { return firstCell_; }
    BubbleCell* secondCell() const { return secondCell_; }

    void chooseNextCell(BubbleCell& cell, BoosterCursor* cursor) override;
    void applyToCell(BubbleCell* target) override; // ignores `target` and uses secondCell()
    void upCursor() override;
    void cancel() override { shutDown(); }

protected:
    void onShutDown() override;

private:
    void grabPiece();
    void liftPiece(const BallPtr& piece);
    void onPieceGrabbed();
    void followFinger(rt::TouchEvent& event);

    BubbleCell *firstCell_ = nullptr, *secondCell_ = nullptr;
    const BubbleCell* cellUnderFinger_ = nullptr;
    rt::SpritePtr handContainer_; // contains the hand and the copy of the piece
    std::shared_ptr<rt::FrameClip> hand_;
    std::shared_ptr<rt::Tween> glideTween_;
    BallPtr pieceCopy_;
};

} // namespace hollyfen
