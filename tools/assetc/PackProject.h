#pragma once

#include "Workshop.h"

namespace assetc {

// Makes all files that the game loads from what lies under art/ and data/ of the project, as far as they are not up to date.
// `beside` is the program's folder, `work` keeps what the packs are made of. Says what it makes; throws all faults of the art
// together.
void packProject(const fs::path& project, const fs::path& beside, const fs::path& work);

} // namespace assetc
