#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

namespace hollyfen {

// Every action, step and event of the engine as one line, for whoever watches a turn: the driver and the tests. In play nobody
// does.
class BubbleLog {
public:
    static inline std::function<void(const std::string& line)> watcher;
    template <class... Args>
    static void write(fmt::format_string<Args...> format, Args&&... args) {
        if (watcher) watcher(fmt::format(format, std::forward<Args>(args)...));
    }
};

} // namespace hollyfen
