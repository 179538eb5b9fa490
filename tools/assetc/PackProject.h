#pragma once

#include "Workshop.h"

namespace assetc {

// Converts the project's folders art/ and data/ into the files that the game loads, except for the sounds. `programFolder` is the
// folder of the game's program. `work` is a folder for intermediate files.
void packProject(const fs::path& project, const fs::path& programFolder, const fs::path& work);

} // namespace assetc
