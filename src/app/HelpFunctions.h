#pragma once

#include <string>

namespace hollyfen {

class HelpFunctions {
public:
    struct UncaughtError {
        int errorID = 0;
        std::string message, failedTask, stackTrace; // the stack trace is empty if the system provides none
    };

    // Logs an uncaught error and reports the error to GameLoadingMonitor. The game continues.
    static void globalErrorHandler(const UncaughtError& error);
    // Returns a short text that identifies the error in the statistics.
    static std::string shortErrorText(const UncaughtError& error);
};

} // namespace hollyfen
