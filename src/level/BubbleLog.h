#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

namespace hollyfen {

// Passes each action, step and event of a level to `watcher`, as one line of text. Only test programs set `watcher`.
class BubbleLog {
public:
    static inline std::function<void(const std::string& line)> watcher;
    template <class... Args>
    static void write(fmt::format_string<Args...> format, Args&&... args) {
        if (watcher) watcher(fmt::format(format, std::forward<Args>(args)...));
    }
};

} // namespace hollyfen
