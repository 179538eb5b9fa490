#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt::json {

// Objects keep the order of their members. If a key occurs twice, the last value counts. Invalid characters are read as U+FFFD.
// If the text cannot be parsed, `error` receives the position and the reason.
std::optional<Value> parse(std::string_view text, std::string* error = nullptr);

struct Style {
    int indent = -1;    // spaces per level; -1: everything on one line
    bool ascii = false; // true: write characters above 126 as escape sequences
};
// Whole numbers are written without a decimal point, dates as milliseconds since 1970. Absent members are left out.
std::string write(const Value& value, Style style = {});

} // namespace rt::json
