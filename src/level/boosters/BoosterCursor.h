#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class BubbleCell;

// Shows the armed booster above the cell that it would hit. Each arming creates a new cursor. It is disposed when it leaves the
// stage or when the level ends.
class BoosterCursor : public rt::Sprite {
public:
    explicit BoosterCursor(const Booster& booster, double framesPerSecond = 15);
    void show(); // zooms in, then settles in the middle of the field
    void hide() { dispose(); }
    void pointAt(BubbleCell* cell); // null: the cell at which the cursor started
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
    const BubbleCell* target_ = nullptr; // the cell to which the cursor last moved
    std::shared_ptr<rt::Tween> glide_;
};

} // namespace hollyfen
