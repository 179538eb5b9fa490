#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;

// A spider in its nest. SpiderManager decides when and where it throws.
class SpiderCell : public rt::Sprite {
public:
    using Thrown = std::function<void(SpiderCell& spider)>;

    int actPeriod = 0;            // moves from one throw to the next; 0 = never
    bool rotationEnabled = false; // it turns on before each throw

    int direction() const { return direction_; } // degrees, clockwise from up
    void setDirection(int degrees);              // at once

    // Turns, then covers the cells with webs. The call comes when the last web has landed, also for a spider that was freed.
    void throwWebInDirection(int degrees, std::vector<BubbleCell*> targets, Thrown complete);

protected:
    void created() override;

private:
    void throwWeb(BubbleCell& target);

    int direction_ = 0;
    rt::SpritePtr spider_;
    std::shared_ptr<rt::FrameClip> legs_;
};

} // namespace hollyfen
