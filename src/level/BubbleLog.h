#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

namespace hollyfen {

// A detailed log of a level for tests. Each action, step and event is passed to `watcher` as one line of text. Only test programs
// set `watcher`; if it is empty, nothing is written.
class BubbleLog {
public:
    static inline std::function<void(const std::string& line)> watcher;
    template <class... Args>
    static void write(fmt::format_string<Args...> format, Args&&... args) {
        if (watcher) watcher(fmt::format(format, std::forward<Args>(args)...));
    }
};

} // namespace hollyfen
