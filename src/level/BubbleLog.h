#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

namespace hollyfen {

// Passes each action, step and event of a level to `logLineListener`, as one line of text. Only test programs set
// `logLineListener`.
class BubbleLog {
public:
    static inline std::function<void(const std::string& line)> logLineListener;
    template <class... Args>
    static void write(fmt::format_string<Args...> format, Args&&... args) {
        if (logLineListener) logLineListener(fmt::format(format, std::forward<Args>(args)...));
    }
};

} // namespace hollyfen
