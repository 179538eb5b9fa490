#pragma once

#include <filesystem>

// Creates an MP3 file for every sound whose text has changed, and removes the files of deleted sounds. Prints the errors; a sound
// with an error is skipped. Returns true if there were no errors.
bool build(const std::filesystem::path& source, const std::filesystem::path& out);
