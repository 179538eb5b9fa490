#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Listens to the MP3 files of a folder, prints a table of what it hears, and returns whether all of them can go to the
// player: none silent, none clipped, none with a late start or a long silent end, and every wanted name there.
bool check(const std::filesystem::path& folder, const std::vector<std::string>& wanted);
