#pragma once

#include "runtime/anim/Timers.h"

#include <deque>
#include <string_view>

namespace hollyfen {

// The windows that come over the map of their own accord, one after the other and only a few in a run. They go by the names of
// their classes. The wheel passes through here too, but the player asks for it, so it is never counted or held back by the limit.
class StartWindowsManager {
public:
    static constexpr int LIMIT = 3; // in a run
    static StartWindowsManager& instance();

    void add_to_show(std::string_view name);
    void close_window(std::string_view name); // it has hidden, or declines to show
    void clearQueueWindows();
    bool isPopupActive() const; // one is coming or up

    struct Window;

private:
    StartWindowsManager() = default;
    bool isQueued(std::string_view name) const;
    void showHead();
    bool open(const Window& window); // false: it has declined
    void dropHead();

    enum class Head { Waiting, Opening, Opened };
    std::deque<const Window*> queue_;
    Head head_ = Head::Waiting;
    int shown_ = 0;
    rt::TimerId retry_ = 0;
};

} // namespace hollyfen
