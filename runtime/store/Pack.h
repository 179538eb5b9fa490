#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt {

// The binary format in which the class Stores saves records. Unlike JSON, it keeps all types, arbitrary bytes in texts, and
// shared references to the same list or record.
std::string pack(const Value& value);
std::optional<Value> unpack(std::string_view bytes); // returns nullopt if the data is damaged

} // namespace rt
