#pragma once

#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

// Delays counted in frames of a display that shows 30 a second, whatever the real one shows: 30 last a second. The call is
// dropped when its owner has ended. Nothing is counted while the game is in the background.
class TimeoutUtil : public rt::Owner {
public:
    static constexpr int BASE_FPS = 30;
    static inline double frameRate = 60; // of the display
    enum class OnClear { Drop, Keep };

    static void timeout(rt::Owner* owner, int frames, std::function<void()> call, OnClear onClear = OnClear::Drop);
    // Drops what is pending. The shell's own requests, which bring back a hidden screen or dead buttons, ask to be kept.
    static void clearQueue();

    void init(); // from now on the delays are counted while this object lives, also when none was pending before

private:
    static TimeoutUtil& whilePending(); // listens to frames only then
    void onFrame();
};

} // namespace hollyfen
