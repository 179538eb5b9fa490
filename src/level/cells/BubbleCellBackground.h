#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows one stage of a cell's overlay, such as leaves or a mushroom.
class BubbleCellBackground : public rt::Sprite {
public:
    explicit BubbleCellBackground(int overlay) : cellType(overlay) {}

    const int cellType;
    // The image of the overlay; null: the image is flying to a target's counter.
    std::shared_ptr<rt::DisplayObject> cellForeground;
    void animateDestroy(); // plays an animation in which the overlay disappears, then disposes this object
    void animateUpgradeLeaves();

protected:
    void created() override;

private:
    std::shared_ptr<rt::DisplayObject> makeForeground() const;
    void bounce();
    void growAndFade();
};

} // namespace hollyfen
