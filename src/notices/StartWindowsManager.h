#pragma once

#include "runtime/anim/Timers.h"

#include <deque>
#include <string_view>

namespace hollyfen {

// A queue for windows that the game opens by itself, such as special offers. Only one of these windows is open at a time.
class StartWindowsManager {
public:
    static constexpr int MAX_WINDOWS_PER_RUN = 3;
    static StartWindowsManager& instance();

    void add_to_show(std::string_view name);  // `name`: the name of the window's class
    void close_window(std::string_view name); // must be called when a window has closed, or could not open
    void clearQueueWindows();
    bool isPopupActive() const; // true if a window from this queue is open or waiting

    struct PopupWindow;

private:
    StartWindowsManager() = default;
    bool isQueued(std::string_view name) const;
    void showFrontWindow();
    void showFrontWindowLater();
    bool openAndCount(const PopupWindow& window);
    void countAsShown(const PopupWindow& window); // also stores the time, see `DELAY_SHOW`
    void removeFrontWindow();

    enum class FrontWindowState { NotOpened, Opening, Opened };
    std::deque<const PopupWindow*> queue_;
    FrontWindowState frontWindowState_ = FrontWindowState::NotOpened;
    int shownWindowCount_ = 0; // number of shown windows that count towards `MAX_WINDOWS_PER_RUN`
    rt::TimerId retryTimer_ = 0;
};

} // namespace hollyfen
