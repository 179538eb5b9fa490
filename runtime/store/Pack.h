#pragma once

#include "runtime/data/Value.h"

#include <optional>

namespace rt {

// The binary format of saved records, see DataStores.h. Unlike JSON, this format keeps all types of values, such as dates, and
// any bytes in texts. If two values refer to the same list or record, they still share it after loading.
std::string pack(const Value& value);
std::optional<Value> unpack(std::string_view bytes); // returns nullopt if the data is damaged

} // namespace rt
