#pragma once

#include <string>
#include <vector>

namespace assetc {

// An atlas, which is one texture with many pictures. The game opens an atlas by its name.
struct AtlasEntry {
    std::string name;
    double smallScale = 0.5; // scale of the pictures for devices with small screens; 1: same size as on large screens
};

// Returns all atlases that the game can open. Each of these atlases must be on the asset host, even if it has no drawings yet.
// If an atlas is missing on the host, the game usually cannot start, because it downloads its assets again and again.
std::vector<AtlasEntry> listedAtlases();

} // namespace assetc
