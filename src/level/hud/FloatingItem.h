#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// An item, such as a word, that appears in front of the field, rises and grows. At the end, the item disappears, or stays and
// pulses.
class FloatingItem : public rt::Sprite {
public:
    explicit FloatingItem(rt::DisplayObjectPtr content) : content_(std::move(content)) {}
    // `duration`: seconds; 0: one second.
    // `rise`: pixels by which the item rises; 0: the height of the item.
    // `autoDelete`: true if the item disappears at the end.
    void animate(double duration = 0, int rise = 0, bool autoDelete = true);
    double progress() const { return progress_; }
    void setProgress(double share); // from 0 to 1

protected:
    void onCreated() override;

private:
    void finish();

    rt::DisplayObjectPtr content_;
    double progress_ = 0, startY_ = 0;
    int riseHeight_ = 0;
    bool autoDelete_ = true;
};

// Shows the score of a match as a number in front of the field. The number grows and fades out, but does not move.
class ScoreFloatingItem {
public:
    static constexpr int COMBO_SCORE_WIDTH = 150, COMBO_SCORE_HEIGHT = 60;
    static constexpr double COMBO_SCORE_SCALE = 1;

    ScoreFloatingItem(rt::DisplayObjectPtr displayObject, double x, double y);
    void animate(); // starts the animation; the score disappears at the end
    const rt::DisplayObjectPtr displayObj;
};

} // namespace hollyfen
