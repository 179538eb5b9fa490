#pragma once

#include "Workshop.h"

namespace assetc {

// Creates all files that the game loads from the project's folders art/ and data/, unless they are up to date. `beside` is the
// folder of the game's program; `work` keeps intermediate files. Prints what it creates. Errors in the art are collected and
// thrown together as one Fault.
void packProject(const fs::path& project, const fs::path& beside, const fs::path& work);

} // namespace assetc
