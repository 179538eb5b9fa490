#pragma once

#include <filesystem>

// Creates an MP3 file in the folder `out` for each sound whose text in the folder `source` has changed. Prints all errors, and
// returns true if there were none.
bool build(const std::filesystem::path& source, const std::filesystem::path& out);
