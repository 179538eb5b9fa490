#pragma once

#include "level/animations/Effect.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Pieces sink into the ground and come up in their new cells, to which they must already belong. COMPLETE is sent when the last
// piece is back, or on the next frame if there are no pieces.
class RemixGroundAnimation : public Effect {
public:
    explicit RemixGroundAnimation(std::vector<BallPtr> pieces) : pieces_(std::move(pieces)) {}
    void start();
    void destroy();

private:
    void sink(const BallPtr& piece);
    void tremble();
    void hide();
    void rise();
    void finish();

    std::vector<BallPtr> pieces_;
    std::vector<rt::Point> pits_; // where each piece sinks
    rt::SpritePtr sand_, holes_;
};

} // namespace hollyfen
