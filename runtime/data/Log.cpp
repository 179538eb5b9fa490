#include "runtime/data/Log.h"

#include <cstdio>

namespace rt::log {

namespace {
LogSink& sink() {
    static LogSink current;
    return current;
}
} // namespace

void setSink(LogSink next) { sink() = std::move(next); }

// Called for every log message of the runtime. Passes the message to the sink, a function with which the game writes its own log.
// Without a sink, prints the message to standard error.
void write(LogLevel level, const std::string& message) {
    // The sink may log a message too. Do not pass this message to the sink again, because this would never end.
    static thread_local bool isSinkRunning = false;
    const LogSink currentSink = sink(); // a copy, because the sink may call setSink()
    if (currentSink && !isSinkRunning) {
        isSinkRunning = true;
        try {
            currentSink(level, message);
        } catch (...) {
            std::fprintf(stderr, "Cannot log this message: %s\n", message.c_str());
        }
        isSinkRunning = false;
        return;
    }

    // Print the message, for example "warning: The file is missing".
    constexpr const char* names[] = {"info", "warning", "error"};
    std::fprintf(stderr, "%s: %s\n", names[static_cast<int>(level)], message.c_str());
}

} // namespace rt::log
