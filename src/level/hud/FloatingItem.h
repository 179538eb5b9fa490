#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A word that grows while it rises, then vanishes at once or stays and pulses.
class FloatingItem : public rt::Sprite {
public:
    explicit FloatingItem(rt::DisplayPtr content) : content_(std::move(content)) {}
    // `duration`: seconds; 0: one second. `rise`: pixels; 0: the word's own height.
    void animate(double duration = 0, int rise = 0, bool autoDelete = true);
    double animating() const { return animating_; }
    void setAnimating(double share); // 0 to 1

protected:
    void created() override;

private:
    void finish();

    rt::DisplayPtr content_;
    double animating_ = 0, startY_ = 0;
    int rise_ = 0;
    bool autoDelete_ = true;
};

// The score of a match. It grows and fades without moving.
class ScoreFloatingItem {
public:
    static constexpr int COMBO_SCORE_WIDTH = 150, COMBO_SCORE_HEIGHT = 60;
    static constexpr double COMBO_SCORE_SCALE = 1;

    ScoreFloatingItem(rt::DisplayPtr displayObject, double x, double y);
    void animate(); // also removes the number at the end
    const rt::DisplayPtr displayObj;
};

} // namespace hollyfen
