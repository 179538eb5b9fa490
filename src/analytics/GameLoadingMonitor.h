#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>

namespace hollyfen {

// Reports the steps of loading the game to a statistics service, and uploads the log after an error or a crash.
// Does nothing until the remote configuration enables these reports.
class GameLoadingMonitor {
public:
    static constexpr const char* E_UNCATCHED_ERROR = "uncatched_error";

    static void init(const rt::Value& configuration);
    // Reports a step of loading, or an error. Each step is reported only once per run, but errors are reported every time.
    static void reportEvent(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static bool hasSentEvent(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static void checkWasCrush();
    // Uploads `text`, or the log of the current run if `text` is missing. Only one log is uploaded per run.
    // `delay`: in milliseconds
    static void sendLogToServer(const std::string& title = "misc", int delay = 200, const std::optional<std::string>& text = {});
};

} // namespace hollyfen
