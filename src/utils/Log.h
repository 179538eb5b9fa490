/*
 * Formats any number of values into one line and hands it to rt::log with a level. add, i and n
 * all write at Info, w at Warning and e at Error.
 */
#pragma once

#include "data/Log.h"

#include <string>

namespace hollyfen {

// The parts of a line are joined by blanks. Not built yet.
class Log {
public:
    template <class... Parts>
    static void add(const Parts&... parts) { write(rt::log::Level::Info, parts...); }
    template <class... Parts>
    static void i(const Parts&... parts) { write(rt::log::Level::Info, parts...); }
    template <class... Parts>
    static void n(const Parts&... parts) { write(rt::log::Level::Info, parts...); }
    template <class... Parts>
    static void w(const Parts&... parts) { write(rt::log::Level::Warning, parts...); }
    template <class... Parts>
    static void e(const Parts&... parts) { write(rt::log::Level::Error, parts...); }

private:
    template <class... Parts>
    static void write(rt::log::Level level, const Parts&... parts) {
        // The blank goes in only once line holds text: "a" and 5 give "a 5". Each part must be
        // formattable by fmt.
        std::string line;
        ((line += line.empty() ? "" : " ", line += fmt::format("{}", parts)), ...);
        rt::log::write(level, line);
    }
};

} // namespace hollyfen
