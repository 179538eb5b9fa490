#pragma once

#include "Workshop.h"

#include "runtime/data/Value.h"

namespace assetc {

// Reads the levels from one JSON file, or from all JSON files in a folder. Throws a Fault if two files contain the same level.
rt::Value readLevels(const fs::path& source);

} // namespace assetc
