#pragma once

#include "level/animations/Effect.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Lets the pieces sink into the ground and come up in their new cells. Assign the pieces to their new cells before you call
// start().
class RemixGroundAnimation : public Effect {
public:
    explicit RemixGroundAnimation(std::vector<BallPtr> pieces) : pieces_(std::move(pieces)) {}
    void start();
    void removeSandAndHoles();

private:
    void sinkPiece(const BallPtr& piece);
    void shakePieces();
    void hidePieces();
    void showPieces();
    void finish();

    std::vector<BallPtr> pieces_;
    std::vector<rt::Point> holePositions_; // in the order of `pieces_`
    rt::SpritePtr sand_, holes_;
};

} // namespace hollyfen
