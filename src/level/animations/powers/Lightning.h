#pragma once

#include "data/BubblePosition.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class BubbleField;

// Lightning that grows from one cell to other cells. Each cell is connected to the nearest point that the lightning has already
// reached. It flickers for a moment and disposes itself. The struck vegetables show a charge until they leave the stage.
class Lightning : public rt::Sprite {
public:
    static constexpr int LIFE_TIME = 300; // milliseconds
    Lightning(BubblePosition emitter, std::vector<BubblePosition> targets);
    void strike(BubbleField& field); // adds the lightning to the field

private:
    struct Link {
        BubblePosition from, to;
    };
    void drawSpark(const Link& link);
    void flicker(); // called in every frame

    std::vector<Link> links_;
    std::vector<rt::PicturePtr> sparks_;
};

} // namespace hollyfen
