#pragma once

#include <string>
#include <vector>

namespace assetc {

// An atlas that the game asks for by name, with the size of its pictures on devices with small screens.
struct AtlasEntry {
    std::string name;
    double smallScale = 0.5; // 1: small screens use the large pictures too
};

// All atlases that the game may open. Each must be on the asset host, even if it has no drawings yet: if a file is missing, the
// game repeats its update forever.
std::vector<AtlasEntry> listedAtlases();

} // namespace assetc
