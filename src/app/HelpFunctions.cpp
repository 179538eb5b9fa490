#include "app/HelpFunctions.h"

#include "analytics/GameLoadingMonitor.h"
#include "base/log/Log.h"
#include "runtime/data/Utf8.h"

#include <regex>

namespace hollyfen {

std::string HelpFunctions::shortErrorText(const UncaughtError& error) {
    constexpr std::size_t longest = 100;
    if (error.stackTrace.empty()) return error.message;
    std::string code;
    for (const char character : error.stackTrace) {
        if (character == '\n' || character == '\r')
            code += "; ";
        else if (character != '\t')
            code += character;
    }
    static const std::regex place(R"(at\s[^:]:{2,})");
    return rt::utf8::substring(std::regex_replace(code, place, ""), 0, longest);
}

void HelpFunctions::globalErrorHandler(const UncaughtError& error) {
    static bool handling = false; // prevents recursion if the handler itself fails
    if (handling) return;
    struct Handling {
        Handling() { handling = true; }
        ~Handling() { handling = false; }
    } const now;

    Log::e("globalErrorHandler:", error.message);
    Log::e("GlobalErrorHandler:", fmt::format("errorID={}, message={}, name={}, stackTrace={}", error.errorID, error.message,
                                              error.name, error.stackTrace));
    const std::string code = shortErrorText(error);
    GameLoadingMonitor::reportEvent(GameLoadingMonitor::E_UNCATCHED_ERROR, code);
    GameLoadingMonitor::sendLogToServer(code);
}

} // namespace hollyfen
