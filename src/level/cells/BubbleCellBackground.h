#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the overlay of a cell, such as leaves or a mushroom, in one of its stages. For the next stage, the field creates a new
// BubbleCellBackground.
class BubbleCellBackground : public rt::Sprite {
public:
    explicit BubbleCellBackground(int overlay) : cellType(overlay) {}

    const int cellType;
    // The image of the overlay. BubbleCell sets this pointer to null when the image flies to the counter of a level target.
    std::shared_ptr<rt::DisplayObject> cellForeground;
    void animateDestroy(); // plays an animation in which the overlay disappears, then disposes this object
    void animateUpgradeLeaves();

protected:
    void onCreated() override;

private:
    rt::DisplayObjectPtr makeForeground() const;
    void bounce();
    void growAndFade();
    void removeSwamp();
};

} // namespace hollyfen
