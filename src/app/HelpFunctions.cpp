#include "app/HelpFunctions.h"

#include "analytics/GameLoadingMonitor.h"
#include "base/log/Log.h"
#include "runtime/data/Utf8.h"

#include <regex>

namespace hollyfen {

// Returns a short text that identifies the error in the statistics: the beginning of the stack trace, or the error message if
// there is no stack trace.
std::string HelpFunctions::shortErrorText(const UncaughtError& error) {
    constexpr std::size_t maxLength = 100;
    if (error.stackTrace.empty()) return error.message;

    // Write the stack trace in one line. Replace line breaks with semicolons, and leave out tabs.
    std::string trace;
    for (const char character : error.stackTrace) {
        if (character == '\n' || character == '\r')
            trace += "; ";
        else if (character != '\t')
            trace += character;
    }

    // To save space, turn for example "at f::Field/go" into "Field/go". The expression finds "at", a space, one character, and
    // then at least two colons. So names with more than one letter before the colons are kept.
    static const std::regex oneLetterQualifier(R"(at\s[^:]:{2,})");
    return rt::utf8::substring(std::regex_replace(trace, oneLetterQualifier, ""), 0, maxLength);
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
