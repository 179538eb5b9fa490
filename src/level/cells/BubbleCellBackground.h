#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The view of a cell's overlay in one of its stages. For the next stage, the field creates a new view.
class BubbleCellBackground : public rt::Sprite {
public:
    explicit BubbleCellBackground(int overlay) : cellType(overlay) {}

    const int cellType;
    // The overlay's image. BubbleCell may take it out of this view and let it fly to a counter.
    std::shared_ptr<rt::DisplayObject> cellForeground;
    void animateDestroy(); // plays the removal animation of this overlay, then disposes the view
    void animateUpgradeLeaves();

protected:
    void created() override;

private:
    std::shared_ptr<rt::DisplayObject> makeForeground() const;
    void bounce();
    void growAndFade();
};

} // namespace hollyfen
