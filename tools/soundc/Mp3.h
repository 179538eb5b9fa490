#pragma once

#include "Audio.h"

#include <cstdint>
#include <filesystem>
#include <optional>

// Writes the sound as an MP3 file, and replaces an old file atomically. The file also contains `soundHash`, a hash of the notes
// and settings of the sound.
void writeMp3(const std::filesystem::path& file, const Audio& audio, std::uint64_t soundHash);

// Returns the `soundHash` that writeMp3() has stored in the file, or none if the file is missing or comes from another program.
std::optional<std::uint64_t> storedSoundHash(const std::filesystem::path& file);

// Decodes an MP3 file and removes the silence that the MP3 format adds to every sound. Throws an exception if this fails.
Audio readMp3(const std::filesystem::path& file);
