#pragma once

#include "data/BubblePosition.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class BubbleField;

// Lightning that spreads from one cell to several other cells and then disposes itself. It reaches each cell from the nearest
// cell that it has already struck.
class Lightning : public rt::Sprite {
public:
    static constexpr int LIFE_TIME = 300; // milliseconds
    Lightning(BubblePosition emitter, std::vector<BubblePosition> targets);
    void strike(BubbleField& field); // shows the lightning on the field

private:
    struct Link {
        BubblePosition from, to;
    };
    void drawSpark(const Link& link);
    void flicker(); // called in every game step

    std::vector<Link> cellLinks_;
    std::vector<rt::PicturePtr> sparks_;
};

} // namespace hollyfen
