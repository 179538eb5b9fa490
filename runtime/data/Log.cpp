#include "runtime/data/Log.h"

#include <cstdio>

namespace rt::log {

namespace {
Sink& sink() {
    static Sink current;
    return current;
}
} // namespace

void setSink(Sink next) { sink() = std::move(next); }

void write(Level level, const std::string& message) {
    static thread_local bool isSinkRunning = false; // prevents endless recursion if the sink logs a message
    const Sink currentSink = sink();                // a copy, because the sink may call setSink()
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
    constexpr const char* names[] = {"info", "warning", "error"};
    std::fprintf(stderr, "%s: %s\n", names[static_cast<int>(level)], message.c_str());
}

} // namespace rt::log
