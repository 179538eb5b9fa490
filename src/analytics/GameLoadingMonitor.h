#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>

namespace hollyfen {

// Reports how far the game gets while it loads, and uploads the log if something went wrong. Does nothing until the remote
// configuration enables it.
class GameLoadingMonitor {
public:
    static constexpr const char* E_UNCATCHED_ERROR = "uncatched_error";

    static void init(const rt::Value& configuration);
    // Reports a loading stage only once per run, but an error every time.
    static void event(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static bool hasSentEvent(std::string_view name, std::string_view subtype1 = {}, std::string_view subtype2 = {});
    static void checkWasCrush();
    // Uploads a log, but only once per run. If `text` is missing, the log of the current run is uploaded. `delay` is in
    // milliseconds.
    static void sendLogToServer(const std::string& title = "misc", int delay = 200, const std::optional<std::string>& text = {});
};

} // namespace hollyfen
