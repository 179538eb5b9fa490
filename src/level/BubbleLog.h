#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

namespace hollyfen {

// Writes each action, step and event of a level as one line to `watcher`. Only the tests and their driver set a watcher; in
// normal play nothing is written.
class BubbleLog {
public:
    static inline std::function<void(const std::string& line)> watcher;
    template <class... Args>
    static void write(fmt::format_string<Args...> format, Args&&... args) {
        if (watcher) watcher(fmt::format(format, std::forward<Args>(args)...));
    }
};

} // namespace hollyfen
