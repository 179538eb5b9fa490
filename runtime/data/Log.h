#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

// The runtime's log messages. Call these functions only on the game's thread. On other threads, call mailbox::post()
// instead.
namespace rt::log {

enum class Level { Info, Warning, Error };
using Sink = std::function<void(Level, const std::string&)>;

void setSink(Sink sink); // null: messages go to standard error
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
