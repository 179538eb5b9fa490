#pragma once

#include "runtime/anim/Timers.h"

#include <deque>
#include <string_view>

namespace hollyfen {

// A queue for windows that the game opens by itself, such as special offers.
// One window is open at a time, and at most `LIMIT` windows are shown per run.
class StartWindowsManager {
public:
    static constexpr int LIMIT = 3; // maximum number of windows that open per run of the game
    static StartWindowsManager& instance();

    void add_to_show(std::string_view name);  // `name`: the name of the window's class
    void close_window(std::string_view name); // must be called when a window has closed, or could not open
    void clearQueueWindows();
    bool isPopupActive() const; // true if a window from this queue is open or waiting

    struct Window;

private:
    StartWindowsManager() = default;
    bool isQueued(std::string_view name) const;
    void showHead();
    bool open(const Window& window); // returns false if the window has not opened, for example because an offer has ended
    void dropHead();

    enum class Head { Waiting, Opening, Opened };
    std::deque<const Window*> queue_;
    Head head_ = Head::Waiting;
    int shown_ = 0;
    rt::TimerId retry_ = 0;
};

} // namespace hollyfen
