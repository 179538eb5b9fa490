#pragma once

#include <filesystem>

// Reads the texts in the folder `source`. Creates an MP3 file in the folder `out` for each sound whose text has changed. If the
// folder source/finished already contains an MP3 file for this text, copies this file. Deletes the MP3 files of sounds that no
// text describes any more. Prints all errors and skips the sounds that have errors. Returns true if there were no errors.
bool build(const std::filesystem::path& source, const std::filesystem::path& out);
