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

// A frame clip shows several pictures one after the other, like a short film. Its clock calls this function in each game step.
// `time` is the game time that has passed since the previous step.
void FrameClip::advance(Ticks time) {
    if (!playing_) return;
    elapsed_ += time;

    // A very short clip can reach its end several times in one game step.
    const Ticks duration = ticks(totalSeconds());
    while (elapsed_ >= duration) {
        const bool startsAgain = loop_ && duration > 0; // a clip without pictures has the duration 0
        if (!startsAgain) return stopAtEnd();

        // Start again. A listener of COMPLETE may stop, remove, restart or dispose of the clip.
        elapsed_ -= duration;
        wasRemovedOrRestarted_ = false;
        dispatch(COMPLETE);
        const bool isStillPlaying = playing_ && !wasRemovedOrRestarted_ && isAlive();
        if (!isStillPlaying) return;
    }

    // Show the picture for the current time. For example, after 0.5 s at 10 pictures per second, this is the picture with the
    // index 5.
    constexpr double roundingTolerance = 1e-6;
    const int frame = std::min(frameCount() - 1, int(seconds(elapsed_) * fps_ + roundingTolerance));
    if (frame == frameIndex_) return;
    frameIndex_ = frame;
    showCurrentFrame();
}

// Called when the clip has reached its end and does not start again.
void FrameClip::stopAtEnd() {
    playing_ = false;
    ended_ = true; // play() then starts with the first picture
    frameIndex_ = std::max(frameCount() - 1, 0);
    showCurrentFrame(); // the last picture
    dispatch(COMPLETE);
}

} // namespace rt
