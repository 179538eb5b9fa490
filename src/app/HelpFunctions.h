#pragma once

#include <string>

namespace hollyfen {

class HelpFunctions {
public:
    struct UncaughtError {
        int errorID = 0;
        std::string message, name, stackTrace; // the trace is empty where the system gives none
    };

    // Takes what no code has caught: it goes to the log and to the loading monitor, and the game goes on.
    static void globalErrorHandler(const UncaughtError& error);
    static std::string shortCode(const UncaughtError& error); // by which equal errors are counted together
};

} // namespace hollyfen
