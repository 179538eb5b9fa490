#pragma once

#include "Workshop.h"

#include "runtime/data/Value.h"

namespace assetc {

// Returns the levels of one file, or of all files in a folder, as one record sorted by level number. Throws a Fault if a file
// cannot be read, or if two files contain the same level.
rt::Value readLevels(const fs::path& source);

} // namespace assetc
