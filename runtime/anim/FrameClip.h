#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

#include <vector>

namespace rt {

// Shows several pictures one after the other. Add the clip to a Clock to make it run. After the last picture, the clip sends
// COMPLETE. Then it starts again if it loops.
class FrameClip : public Picture, public Animatable {
public:
    static constexpr const char* COMPLETE = "complete";

    FrameClip(std::vector<TexturePtr> frames, double framesPerSecond);

    void play();               // continues, or starts with the first picture if the clip has ended
    void pause();              // stops and keeps showing the current picture
    void stop();               // stops and shows the first picture
    void goToFrame(int frame); // 0 is the first picture
    bool playing() const { return playing_; }
    bool isLooping() const { return loop_; }
    void setLoop(bool on) { loop_ = on; }
    int frameIndex() const { return frameIndex_; }
    int frameCount() const { return int(frames_.size()); }
    double framesPerSecond() const { return fps_; }
    double totalSeconds() const { return fps_ > 0 ? frameCount() / fps_ : 0; }

    void advance(Ticks time) override;

private:
    void stopAtEnd();
    void showCurrentFrame();

    std::vector<TexturePtr> frames_;
    double fps_;
    Ticks elapsed_ = 0; // position in the animation; 0: the start of the first picture
    int frameIndex_ = 0;
    bool playing_ = true, loop_ = true;
    bool ended_ = false; // true if the clip has stopped after its last picture
};

} // namespace rt
