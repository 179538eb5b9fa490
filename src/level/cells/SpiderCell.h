#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;

// A spider in its nest. SpiderManager decides when and where it throws webs.
class SpiderCell : public rt::Sprite {
public:
    using Thrown = std::function<void(SpiderCell& spider)>;

    int actPeriod = 0;            // the spider throws every `actPeriod` moves; 0: never
    bool rotationEnabled = false; // the spider turns before each throw

    int direction() const { return direction_; } // degrees, clockwise from up
    void setDirection(int degrees);              // turns without an animation

    // Turns the spider, which then throws webs over the target cells. `complete` is called when the last web has landed, even if
    // the spider was disposed.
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
