#pragma once

#include <filesystem>

// Reads the text files in the folder `source`, which describe the sounds, and writes the sounds as MP3 files into the folder
// `out`. Skips sounds whose description has not changed. Prints all errors, and returns true if there were none.
bool buildSounds(const std::filesystem::path& source, const std::filesystem::path& out);
