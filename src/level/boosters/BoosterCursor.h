#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class BubbleCell;

// The armed booster, hovering over the cell that it would hit. Made for one arming; it ends when it leaves the stage, and with
// its level.
class BoosterCursor : public rt::Sprite {
public:
    explicit BoosterCursor(const Booster& booster, double framesPerSecond = 15);
    void show(); // zooms in, then settles in the middle of the field
    void hide() { dispose(); }
    void pointAt(BubbleCell* cell); // none: the one that it started with
    BubbleCell* cell() const { return cell_; }

protected:
    void created() override;

private:
    rt::DisplayPtr makePicture() const;
    BubbleCell* firstCell() const;
    void leaveTrail();
    void tellTutorial();
    void glide();
    void onShown();
    void onResize();

    const int booster_;
    const std::string atlas_;
    const double framesPerSecond_;
    BubbleCell* cell_ = nullptr;
    const BubbleCell* target_ = nullptr; // of the last glide
    std::shared_ptr<rt::Tween> glide_;
};

} // namespace hollyfen
