#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Measures the loudness, length and size of all MP3 files in a folder, and prints a table. Returns false if a file has a fault,
// such as a long silence at the beginning, or if a sound in `wanted` is missing.
bool check(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
