#include "runtime/anim/FrameClip.h"

#include "runtime/data/Log.h"

#include <algorithm>

namespace rt {

FrameClip::FrameClip(std::vector<TexturePtr> frames, double framesPerSecond)
    : Picture(frames.empty() ? TexturePtr() : frames.front()), frames_(std::move(frames)), fps_(framesPerSecond) {}

void FrameClip::play() {
    if (ended_) goToFrame(0);
    playing_ = true;
}

void FrameClip::pause() { playing_ = false; }

void FrameClip::stop() {
    playing_ = false;
    goToFrame(0);
}

void FrameClip::goToFrame(int frame) {
    if (frame > 0 && frame >= frameCount()) log::warn("There is no frame {} in a clip with {} frames", frame, frameCount());
    frameIndex_ = std::clamp(frame, 0, std::max(frameCount() - 1, 0));
    elapsed_ = fps_ > 0 ? ticks(frameIndex_ / fps_) : 0;
    ended_ = false;
    wasRemovedOrRestarted_ = true; // if a listener of COMPLETE calls this function, advance() must not change the picture again
    showCurrentFrame();
}

void FrameClip::showCurrentFrame() {
    const TexturePtr picture = frames_.empty() ? TexturePtr() : frames_[std::size_t(frameIndex_)];
    if (picture != texture()) setTexture(picture);
}

void FrameClip::advance(Ticks time) {
    wasRemovedOrRestarted_ = false; // becomes true if a listener of COMPLETE removes or restarts the clip
    if (!playing_) return;
    elapsed_ += time;
    // The duration is 0 if the clip has no pictures. The clip then never loops, but still sends COMPLETE, because the game may be
    // waiting for this event.
    const Ticks duration = ticks(totalSeconds());
    while (elapsed_ >= duration) {
        const bool startsAgain = loop_ && duration > 0;
        if (!startsAgain) {
            playing_ = false;
            ended_ = true;
            frameIndex_ = std::max(frameCount() - 1, 0);
            showCurrentFrame();
            dispatch(COMPLETE);
            return;
        }
        elapsed_ -= duration;
        dispatch(COMPLETE); // a listener may pause, restart, remove or dispose of the clip
        if (!playing_ || wasRemovedOrRestarted_ || !isAlive()) return;
    }
    constexpr double roundingTolerance = 1e-6;
    const int frame = std::min(frameCount() - 1, int(seconds(elapsed_) * fps_ + roundingTolerance));
    if (frame == frameIndex_) return;
    frameIndex_ = frame;
    showCurrentFrame();
}

} // namespace rt
