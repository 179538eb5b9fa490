#pragma once

#include <filesystem>

// Makes an MP3 file of every sound whose text has changed and removes those whose text is gone. Faults are printed;
// they cost only the sounds they are in. Returns whether there were none.
bool build(const std::filesystem::path& source, const std::filesystem::path& out);
