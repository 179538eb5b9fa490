#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Counts how far players get while the game loads. Not built yet.
class GameLoadingMonitor {
public:
    static constexpr const char* E_UNCATCHED_ERROR = "uncatched_error";
    static void init(const rt::Value&) {} // the remote configuration
    static void event(std::string_view, std::string_view = {}, std::string_view = {}) {}
    static bool hasSentEvent(std::string_view, std::string_view = {}) { return false; }
    static void sendLogToServer(const std::string& = "misc", int = 200, const std::string& = {}) {}
    static void checkWasCrush() {}
};

} // namespace hollyfen
