#pragma once

#include "runtime/anim/Timers.h"

#include <deque>
#include <string_view>

namespace hollyfen {

// The queue of windows that open by themselves over the map, one at a time and at most `LIMIT` per run. They are identified by
// their class names. The wheel of fortune uses this queue too, but the player opens it, so the limit does not apply to it.
class StartWindowsManager {
public:
    static constexpr int LIMIT = 3; // windows per run
    static StartWindowsManager& instance();

    void add_to_show(std::string_view name);
    void close_window(std::string_view name); // called when a window has closed or declined to open
    void clearQueueWindows();
    bool isPopupActive() const; // true while a window is waiting or open

    struct Window;

private:
    StartWindowsManager() = default;
    bool isQueued(std::string_view name) const;
    void showHead();
    bool open(const Window& window); // false if the window declined to open
    void dropHead();

    enum class Head { Waiting, Opening, Opened };
    std::deque<const Window*> queue_;
    Head head_ = Head::Waiting;
    int shown_ = 0;
    rt::TimerId retry_ = 0;
};

} // namespace hollyfen
