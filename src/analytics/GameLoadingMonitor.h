#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>

namespace hollyfen {

// Tells how far players get while the game loads, and sends in the log of a run that went wrong. It does nothing until a remote
// configuration has switched it on.
class GameLoadingMonitor {
public:
    static constexpr const char* E_UNCATCHED_ERROR = "uncatched_error";

    static void init(const rt::Value& configuration);
    // A stage is reported once a run, an error every time.
    static void event(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static bool hasSentEvent(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static void checkWasCrush();
    // One log a run at most; without a text, that of this run. The delay is in milliseconds.
    static void sendLogToServer(const std::string& title = "misc", int delay = 200, const std::optional<std::string>& text = {});
};

} // namespace hollyfen
