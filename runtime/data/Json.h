#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt::json {

// Objects keep their order; the last of two equal keys wins. A damaged character in a text is read as U+FFFD. `error` receives
// the place and the reason.
std::optional<Value> parse(std::string_view text, std::string* error = nullptr);

struct Style {
    int indent = -1;    // -1: one line
    bool ascii = false; // everything above 126 as an escape
};
// Whole numbers are written without a fraction, absent members are left out, dates as milliseconds.
std::string write(const Value& value, Style style = {});

} // namespace rt::json
