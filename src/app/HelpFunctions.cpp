#include "app/HelpFunctions.h"

#include "analytics/GameLoadingMonitor.h"
#include "base/log/Log.h"
#include "runtime/data/Utf8.h"

#include <regex>

namespace hollyfen {

std::string HelpFunctions::shortErrorText(const UncaughtError& error) {
    constexpr std::size_t maxLength = 100;
    if (error.stackTrace.empty()) return error.message;
    std::string trace; // the stack trace in one line
    for (const char character : error.stackTrace) {
        if (character == '\n' || character == '\r')
            trace += "; ";
        else if (character != '\t')
            trace += character;
    }
    // To save space, turn for example "at f::Field/go" into "Field/go". Longer names before the "::" are kept.
    static const std::regex oneLetterQualifier(R"(at\s[^:]:{2,})");
    return rt::utf8::substring(std::regex_replace(trace, oneLetterQualifier, ""), 0, maxLength);
}

void HelpFunctions::globalErrorHandler(const UncaughtError& error) {
    static bool isRunning = false; // prevents recursion if the handler itself fails
    if (isRunning) return;
    struct RunningMark {
        RunningMark() { isRunning = true; }
        ~RunningMark() { isRunning = false; } // also called if the handler throws an exception
    } const mark;

    Log::e("globalErrorHandler:", error.message);
    Log::e("GlobalErrorHandler:", fmt::format("errorID={}, message={}, name={}, stackTrace={}", error.errorID, error.message,
                                              error.name, error.stackTrace));
    const std::string code = shortErrorText(error);
    GameLoadingMonitor::reportEvent(GameLoadingMonitor::E_UNCATCHED_ERROR, code);
    GameLoadingMonitor::sendLogToServer(code);
}

} // namespace hollyfen
