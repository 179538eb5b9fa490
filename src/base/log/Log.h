#pragma once

#include "runtime/data/Value.h"

#include <fmt/format.h>
#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Writes to the game's log file. Error reports contain the log, so never log keys, tokens, passwords or the query of a URL.
class Log {
public:
    template <class... Parts>
    static void add(const Parts&... parts) {
        writeLogLine("", {text(parts)...});
    }
    // e: an error, w: a warning, i: information, n: a notice.
    template <class... Parts>
    static void e(const Parts&... parts) {
        writeLogLine("E", {text(parts)...});
    }
    template <class... Parts>
    static void w(const Parts&... parts) {
        writeLogLine("W", {text(parts)...});
    }
    template <class... Parts>
    static void i(const Parts&... parts) {
        writeLogLine("I", {text(parts)...});
    }
    template <class... Parts>
    static void n(const Parts&... parts) {
        writeLogLine("N", {text(parts)...});
    }

    // True: also write the log to stderr. The game sets this to false, unless it was started with the option --log.
    static inline bool writesToTerminal = true;
    static void writeBufferToFile();
    static void processCrashLog() {}
    static rt::Value getLoggerData(); // returns the content of both log files as `log` and `oldLog`; a missing file is null
    // Returns a short text instead of `value` if `key` is "levels", because the list of all levels is too long for the log.
    static rt::Value shortenedIfLevelList(std::string_view key, const rt::Value& value);
    // Returns the first 3000 characters of `value` as JSON, followed by " ...". If `value` is a text, the text itself must be
    // valid JSON. Otherwise, this function throws an exception.
    static std::string shortenedJson(const rt::Value& value);

private:
    static void writeLogLine(const char* tag, const std::vector<std::string>& parts);
    static std::string text(const rt::Value& value);
    static std::string text(const char* value) { return value ? value : ""; }
    static std::string text(const std::exception& error) { return error.what(); }
    // Converts values of all other types, such as numbers.
    template <class Part>
    requires(!std::is_convertible_v<const Part&, const char*> && !std::is_convertible_v<const Part&, const std::exception&> &&
             !std::is_same_v<Part, rt::Value>) static std::string text(const Part& part) {
        return fmt::format("{}", part);
    }
};

} // namespace hollyfen
