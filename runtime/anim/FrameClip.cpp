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
void FrameClip::onAdvance(Ticks time) {
    if (!playing_) return;
    elapsed_ += time;

    // A very short clip can reach its end several times in one game step.
    while (elapsed_ >= ticks(totalSeconds())) {
        const bool isStillPlaying = startAgainOrStop();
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

// Called when the clip has reached its end. Starts it again if it loops, and otherwise stops it at its last picture. Sends
// COMPLETE in both cases. Returns false if the clip has stopped, or if a listener has stopped, removed or restarted it.
bool FrameClip::startAgainOrStop() {
    const Ticks duration = ticks(totalSeconds());
    const bool startsAgain = loop_ && duration > 0; // a clip without pictures has the duration 0
    if (startsAgain) {
        elapsed_ -= duration;
    } else {
        playing_ = false;
        ended_ = true; // play() then starts with the first picture
        frameIndex_ = std::max(frameCount() - 1, 0);
        showCurrentFrame();
    }
    dispatch(COMPLETE);
    return playing_ && !wasRemovedOrRestarted_ && isAlive();
}

} // namespace rt
