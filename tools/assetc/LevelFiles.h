#pragma once

#include "Workshop.h"

#include "runtime/data/Value.h"

namespace assetc {

// The levels of one file, or of all files of a folder, as one record in the order of their numbers. A fault names the file that
// cannot be read or that has a level which another has too.
rt::Value readLevels(const fs::path& source);

} // namespace assetc
