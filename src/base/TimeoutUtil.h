#pragma once

#include "runtime/data/CallbackOwner.h"

#include <functional>

namespace hollyfen {

// Calls functions after a delay in frames. 30 frames always mean one second, whatever the real frame rate is.
class TimeoutUtil : public rt::CallbackOwner {
public:
    static constexpr int BASE_FPS = 30;
    static inline double frameRate = 60; // game steps per second
    enum class Cancellable { Yes, No };

    // Calls `call` after `frames` frames, unless `owner` no longer exists by then. The countdown is paused while the game is in
    // the background.
    static void callAfterFrames(rt::CallbackOwner* owner, int frames, std::function<void()> call,
                                Cancellable cancellable = Cancellable::Yes);
    // Called when the player presses the back key on the map. Cancels all delayed calls, except the calls with
    // Cancellable::No. Use No for calls that must not be lost, for example a call that enables the buttons again.
    static void clearQueue();

    void init(); // starts to count frames for all delayed calls

private:
    // Returns the shared instance, which receives the event FRAME only while a delayed call is waiting.
    static TimeoutUtil& sharedInstance();
    void onFrame();
};

} // namespace hollyfen
