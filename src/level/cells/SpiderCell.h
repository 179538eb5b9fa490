#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;

// Shows a spider in its nest. SpiderManager decides when the spider throws webs, and in which direction.
class SpiderCell : public rt::Sprite {
public:
    using ThrowCallback = std::function<void(SpiderCell& spider)>;

    int actPeriod = 0;            // the spider throws webs every `actPeriod` moves; 0: never
    bool rotationEnabled = false; // true if the spider turns before each throw; false: it always throws in one direction

    int direction() const { return direction_; } // in degrees: 0 is up, 90 is right
    void setDirection(int degrees);              // turns the spider without an animation

    // Turns the spider and lets it throw a web at each target. `complete` is called when the last web has landed, even if the
    // spider was disposed.
    void throwWebInDirection(int degrees, std::vector<BubbleCell*> targets, ThrowCallback complete);

protected:
    void onCreated() override;

private:
    void throwWeb(BubbleCell& target);

    int direction_ = 0;
    rt::SpritePtr spider_;
    std::shared_ptr<rt::FrameClip> walkClip_;
};

} // namespace hollyfen
