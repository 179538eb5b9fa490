#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Measures all MP3 files in a folder and prints a table. Returns false if there is a fault, or if a sound in `wanted` is missing.
bool check(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
