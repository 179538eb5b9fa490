#pragma once

#include <string>

namespace hollyfen {

class HelpFunctions {
public:
    struct UncaughtError {
        int errorID = 0;
        std::string message, name, stackTrace; // the stack trace is empty if the system provides none
    };

    // Handles an uncaught error: logs it and reports it to the loading monitor. The game continues.
    static void globalErrorHandler(const UncaughtError& error);
    static std::string shortCode(const UncaughtError& error); // identical for equal errors, so that they can be counted
};

} // namespace hollyfen
