#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

#include <vector>

namespace rt {

// A frame animation. It advances only while it is on a clock, sends COMPLETE at the end of each run, and stays on the last
// picture if it does not loop. An empty clip also sends COMPLETE, in the next step, because the game waits for this event before
// the next turn.
class FrameClip : public Picture, public Animatable {
public:
    static constexpr const char* COMPLETE = "complete";

    FrameClip(std::vector<TexturePtr> frames, double framesPerSecond);

    void play();          // starts over if the clip has ended
    void pause();         // keeps the current picture
    void stop();          // back to the first picture
    void goTo(int frame); // 0 is the first picture
    bool playing() const { return playing_; }
    bool loop() const { return loop_; }
    void setLoop(bool on) { loop_ = on; }
    int frame() const { return frame_; }
    int frameCount() const { return int(frames_.size()); }
    double framesPerSecond() const { return fps_; }
    double totalSeconds() const { return fps_ > 0 ? frameCount() / fps_ : 0; }

    void advance(Ticks time) override;

private:
    void show();

    std::vector<TexturePtr> frames_;
    double fps_;
    Ticks elapsed_ = 0; // within the current run
    int frame_ = 0;
    bool playing_ = true, loop_ = true;
    bool ended_ = false; // true after the last run; play() then starts over
};

} // namespace rt
