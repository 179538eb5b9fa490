#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt {

// The form in which stores are saved. Unlike JSON it keeps every type, raw bytes in texts, and that two lists are one list.
std::string pack(const Value& value);
std::optional<Value> unpack(std::string_view bytes); // none when damaged

} // namespace rt
