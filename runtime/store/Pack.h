#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt {

// The binary format of saved records, see Stores.h. Unlike JSON, it keeps all types, any bytes in texts, and several references
// to one list or record.
std::string pack(const Value& value);
std::optional<Value> unpack(std::string_view bytes); // returns nullopt if the data is damaged

} // namespace rt
