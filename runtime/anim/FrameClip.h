#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

#include <vector>

namespace rt {

// Pictures shown one after the other. It moves only while it is on a clock, rests on the last picture, and sends "complete" once
// a run (every run when it loops). An empty clip reports its end at the next step: turns wait for it.
class FrameClip : public Picture, public Animatable {
public:
    static constexpr const char* COMPLETE = "complete";

    FrameClip(std::vector<TexturePtr> frames, double framesPerSecond);

    void play();          // from the first picture again when it has ended
    void pause();         // stays on its picture
    void stop();          // back to the first picture
    void goTo(int frame); // from 0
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
    Ticks elapsed_ = 0; // within the present run
    int frame_ = 0;
    bool playing_ = true, loop_ = true;
    bool ended_ = false; // rests on the last picture
};

} // namespace rt
