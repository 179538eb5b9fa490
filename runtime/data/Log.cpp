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
    static thread_local bool inside = false; // prevents endless recursion if the sink logs a message
    if (const Sink current = sink(); current && !inside) {
        inside = true;
        try {
            current(level, message);
        } catch (...) {
            std::fprintf(stderr, "Cannot log this message: %s\n", message.c_str());
        }
        inside = false;
        return;
    }
    constexpr const char* names[] = {"info", "warning", "error"};
    std::fprintf(stderr, "%s: %s\n", names[static_cast<int>(level)], message.c_str());
}

} // namespace rt::log
