#pragma once

#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

// Delays calls by a number of frames. 30 frames are always one second, whatever the real frame rate is. A call is dropped if its
// owner no longer exists. Time in the background does not count.
class TimeoutUtil : public rt::Owner {
public:
    static constexpr int BASE_FPS = 30;
    static inline double frameRate = 60; // real frames per second
    enum class OnClear { Drop, Keep };

    static void timeout(rt::Owner* owner, int frames, std::function<void()> call, OnClear onClear = OnClear::Drop);
    // Drops all pending calls except those with OnClear::Keep, for example a call that enables the buttons again.
    static void clearQueue();

    void init(); // starts counting frames

private:
    static TimeoutUtil& whilePending(); // an instance that counts frames only while calls are pending
    void onFrame();
};

} // namespace hollyfen
