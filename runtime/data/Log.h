#pragma once

#include <fmt/format.h>
#include <functional>
#include <string>

// The runtime's log messages. Call these functions only on the game's thread. On other threads, call mailbox::post()
// instead.
namespace rt::log {

enum class LogLevel { Info, Warning, Error };
using LogSink = std::function<void(LogLevel, const std::string&)>;

void setSink(LogSink sink); // null: messages go to standard error
void write(LogLevel level, const std::string& message);

template <class... Args>
void info(fmt::format_string<Args...> format, Args&&... args) {
    write(LogLevel::Info, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void warn(fmt::format_string<Args...> format, Args&&... args) {
    write(LogLevel::Warning, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void error(fmt::format_string<Args...> format, Args&&... args) {
    write(LogLevel::Error, fmt::format(format, std::forward<Args>(args)...));
}

} // namespace rt::log
