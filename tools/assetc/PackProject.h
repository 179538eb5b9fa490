#pragma once

#include "Workshop.h"

namespace assetc {

// Converts the project's folders art/ and data/ into the files that the game loads, except for the sounds. `beside` is the folder
// of the game's program. `work` is a folder for intermediate files.
void packProject(const fs::path& project, const fs::path& beside, const fs::path& work);

} // namespace assetc
