#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// What lies over one cell, as one stage of it looks. The next stage gets a view of its own.
class BubbleCellBackground : public rt::Sprite {
public:
    explicit BubbleCellBackground(int overlay) : cellType(overlay) {}

    const int cellType;
    std::shared_ptr<rt::DisplayObject> cellForeground; // the cell may take it out, to let it fly to a counter
    void animateDestroy();                             // goes in the way that suits it
    void animateUpgradeLeaves();

protected:
    void created() override;

private:
    std::shared_ptr<rt::DisplayObject> makeForeground() const;
    void bounce();
    void growAndFade();
};

} // namespace hollyfen
