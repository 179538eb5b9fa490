#include "app/HelpFunctions.h"

#include "analytics/GameLoadingMonitor.h"
#include "base/log/Log.h"
#include "runtime/data/Utf8.h"

#include <regex>

namespace hollyfen {
namespace {

// Writes the text in one line: replaces line breaks with semicolons, and leaves out tabs.
std::string joinLines(const std::string& text) {
    std::string line;
    for (const char character : text) {
        if (character == '\n' || character == '\r')
            line += "; ";
        else if (character != '\t')
            line += character;
    }
    return line;
}

} // namespace

// Returns a short text that identifies the error in the statistics: the beginning of the stack trace, or the error message if
// there is no stack trace.
std::string HelpFunctions::shortErrorText(const UncaughtError& error) {
    if (error.stackTrace.empty()) return error.message;
    const std::string trace = joinLines(error.stackTrace);

    // The names of functions can begin with "at f::", or with another letter instead of "f". This does not help to identify the
    // error, so leave it out: "at f::Field/go" becomes "Field/go".
    static const std::regex uselessBeginning(R"(at\s[^:]:{2,})");
    const std::string shortTrace = std::regex_replace(trace, uselessBeginning, "");

    constexpr std::size_t maxLength = 100;
    return rt::utf8::substring(shortTrace, 0, maxLength);
}

// Called when a callback of the game has thrown an exception that nobody has caught. Logs and reports the error. The game
// continues.
void HelpFunctions::globalErrorHandler(const UncaughtError& error) {
    // If this function itself causes an error, it is called again. Ignore this second call. `mark` sets `isRunning` to true now,
    // and to false when the function ends, even after an exception.
    static bool isRunning = false;
    if (isRunning) return;
    struct RunningMark {
        RunningMark() { isRunning = true; }
        ~RunningMark() { isRunning = false; }
    } const mark;

    // Write the error to the log.
    Log::e("globalErrorHandler:", error.message);
    Log::e("GlobalErrorHandler:", fmt::format("errorID={}, message={}, name={}, stackTrace={}", error.errorID, error.message,
                                              error.failedTask, error.stackTrace));

    // Report the error to the statistics, and upload the log.
    const std::string code = shortErrorText(error);
    GameLoadingMonitor::reportEvent(GameLoadingMonitor::E_UNCATCHED_ERROR, code);
    GameLoadingMonitor::sendLogToServer(code);
}

} // namespace hollyfen
