#include "runtime/anim/FrameClip.h"

#include "runtime/data/Log.h"

#include <algorithm>

namespace rt {

FrameClip::FrameClip(std::vector<TexturePtr> frames, double framesPerSecond)
    : Picture(frames.empty() ? TexturePtr() : frames.front()), frames_(std::move(frames)), fps_(framesPerSecond) {}

void FrameClip::play() {
    if (ended_) goTo(0);
    playing_ = true;
}

void FrameClip::pause() { playing_ = false; }

void FrameClip::stop() {
    playing_ = false;
    goTo(0);
}

void FrameClip::goTo(int frame) {
    if (frame > 0 && frame >= frameCount()) log::warn("There is no frame {} in a clip with {} frames", frame, frameCount());
    frame_ = std::clamp(frame, 0, std::max(frameCount() - 1, 0));
    elapsed_ = fps_ > 0 ? ticks(frame_ / fps_) : 0;
    ended_ = false;
    halted_ = true;
    showCurrentFrame();
}

void FrameClip::showCurrentFrame() {
    const TexturePtr picture = frames_.empty() ? TexturePtr() : frames_[std::size_t(frame_)];
    if (picture != texture()) setTexture(picture);
}

void FrameClip::advance(Ticks time) {
    halted_ = false;
    if (!playing_) return;
    elapsed_ += time;
    // The duration is 0 if the clip has no pictures. The clip then still sends COMPLETE, because the game may be waiting for this
    // event.
    const Ticks run = ticks(totalSeconds());
    while (elapsed_ >= run) {
        const bool again = loop_ && run > 0;
        if (again)
            elapsed_ -= run;
        else
            playing_ = false, ended_ = true, frame_ = std::max(frameCount() - 1, 0);
        if (!again) showCurrentFrame();
        dispatch(COMPLETE);
        if (!again || !playing_ || halted_ || !alive()) return;
    }
    const int frame = std::min(frameCount() - 1, int(seconds(elapsed_) * fps_ + 1e-6));
    if (frame == frame_) return;
    frame_ = frame;
    showCurrentFrame();
}

} // namespace rt
