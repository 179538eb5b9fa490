#pragma once

#include "Audio.h"

#include <cstdint>
#include <filesystem>
#include <optional>

// Replaces the file atomically, so that nobody reads an incomplete sound. `mark` identifies the source of the sound; it is stored
// in the file's ID3 tag.
void writeMp3(const std::filesystem::path& file, const Audio& audio, std::uint64_t mark);

// Returns none if the file is missing or was not written by writeMp3().
std::optional<std::uint64_t> markOf(const std::filesystem::path& file);

// Decodes the file, without the silence that the MP3 format adds. Throws if it is not an MP3 file.
Audio readMp3(const std::filesystem::path& file);
