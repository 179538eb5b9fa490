#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Measures the loudness, length and size of all MP3 files in a folder, and prints a table. Returns false in these cases:
// - A sound has a fault, such as a long silence at the beginning.
// - A sound in `wanted` is missing.
// - The folder contains no sounds, or all sounds together are too large.
bool checkSounds(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
