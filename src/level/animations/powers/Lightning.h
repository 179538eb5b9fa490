#pragma once

#include "data/BubblePosition.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class BubbleField;

// Lightning that grows from one cell to others, each hanging from the nearest point already reached. It flickers for a moment and
// frees itself; the vegetables it has struck keep a charge until they leave the display.
class Lightning : public rt::Sprite {
public:
    static constexpr int LIFE_TIME = 300; // milliseconds
    Lightning(BubblePosition emitter, std::vector<BubblePosition> targets);
    void strike(BubbleField& field); // adds itself there

private:
    struct Link {
        BubblePosition from, to;
    };
    void drawSpark(const Link& link);
    void flicker(); // every frame

    std::vector<Link> links_;
    std::vector<rt::PicturePtr> sparks_;
};

} // namespace hollyfen
