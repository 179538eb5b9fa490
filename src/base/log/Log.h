#pragma once

#include "runtime/data/Value.h"

#include <fmt/format.h>
#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// The application's log: "log.txt" in the player's folder, the last run's in "log.old.txt". The parts of a line are joined by
// blanks. It travels with reports, so no key, token, password or query of a link may reach it.
class Log {
public:
    template <class... Parts>
    static void add(const Parts&... parts) {
        write("", {text(parts)...});
    }
    template <class... Parts>
    static void e(const Parts&... parts) {
        write("E", {text(parts)...});
    } // an error
    template <class... Parts>
    static void w(const Parts&... parts) {
        write("W", {text(parts)...});
    } // a warning
    template <class... Parts>
    static void i(const Parts&... parts) {
        write("I", {text(parts)...});
    } // information
    template <class... Parts>
    static void n(const Parts&... parts) {
        write("N", {text(parts)...});
    } // a notice

    static inline bool toTerminal = true; // too: for the tools and tests, and for a player who asks
    static void writeBufferToFile();
    static void processCrashLog() {}
    static rt::Value getLoggerData(); // record: `log` and `oldLog`, null where there is no such file
    static rt::Value replacer(std::string_view key, const rt::Value& value);
    // A value as a short line of JSON. A text is read as JSON first, and one that is none is an error.
    static std::string optimize(const rt::Value& value);

private:
    static void write(const char* tag, const std::vector<std::string>& parts);
    static std::string text(const rt::Value& value);
    static std::string text(const char* value) { return value ? value : ""; }
    static std::string text(const std::exception& error) { return error.what(); }
    template <class Part>
    requires(!std::is_convertible_v<const Part&, const char*> && !std::is_convertible_v<const Part&, const std::exception&> &&
             !std::is_same_v<Part, rt::Value>) static std::string text(const Part& part) {
        return fmt::format("{}", part);
    }
};

} // namespace hollyfen
