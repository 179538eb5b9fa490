#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt::json {

// Parses a JSON text. If the text is invalid, returns nullopt and writes the reason to `error`. Invalid characters are read as
// U+FFFD.
std::optional<Value> parse(std::string_view text, std::string* error = nullptr);

struct Style {
    int indent = -1;        // spaces per nesting level; -1: everything on one line
    bool asciiOnly = false; // true: write non-ASCII characters as escape sequences
};
// Returns the value as JSON text. Dates are written as milliseconds since 1970. Members with an absent value are left out.
std::string write(const Value& value, Style style = {});

} // namespace rt::json
