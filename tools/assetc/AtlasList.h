#pragma once

#include <string>
#include <vector>

namespace assetc {

// An atlas, which is one texture with many pictures. The game opens an atlas by its name.
struct AtlasEntry {
    std::string name;
    double smallScreenScale = 0.5; // scale of the pictures for devices with small screens; 1: same size as on large screens
};

// Returns all atlases that the game can open. If one of them is missing on the asset host, the game usually cannot start.
std::vector<AtlasEntry> gameAtlases();

} // namespace assetc
