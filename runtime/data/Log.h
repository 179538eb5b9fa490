#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

// Where the runtime reports what went wrong. The game hangs its own log behind it.
namespace rt::log {

enum class Level { Info, Warning, Error };
using Sink = std::function<void(Level, const std::string&)>;

void setSink(Sink sink); // without one, lines go to standard error
void write(Level level, const std::string& message);

template <class... Args>
void info(fmt::format_string<Args...> format, Args&&... args) {
    write(Level::Info, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void warn(fmt::format_string<Args...> format, Args&&... args) {
    write(Level::Warning, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void error(fmt::format_string<Args...> format, Args&&... args) {
    write(Level::Error, fmt::format(format, std::forward<Args>(args)...));
}

} // namespace rt::log
