#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Measures all MP3 files in a folder and prints the results as a table. Returns false if a sound is silent or clipped, or if it
// begins or ends with a long silence. Also returns false if the folder contains no sounds, if one of the sounds in `wanted` is
// missing, or if all files together are too large.
bool check(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
