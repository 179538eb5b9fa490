#pragma once

#include <string>
#include <vector>

namespace assetc {

// An atlas that the game asks for by name, with the size of its pictures on devices with small screens.
struct AtlasEntry {
    std::string name;
    double smallScale = 0.5; // 1: the large pictures serve every device
};

// Whatever the game may open must lie on the asset host, drawn or not: one missing file makes it update for ever.
std::vector<AtlasEntry> listedAtlases();

} // namespace assetc
