#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Measures the MP3 files in a folder and prints the results as a table. Returns false if a wanted sound is missing, or if a sound
// is silent, is clipped, starts late or has a long silent end.
bool check(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
