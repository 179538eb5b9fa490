#pragma once

#include "Audio.h"

#include <cstdint>
#include <filesystem>
#include <optional>

// Writes the file beside the old one and renames it, so that nobody ever finds half a sound.
// The mark says from what the sound was made; it lies in the file's own tag.
void writeMp3(const std::filesystem::path& file, const Audio& audio, std::uint64_t mark);

// Nothing when the file is missing or was not written by writeMp3.
std::optional<std::uint64_t> markOf(const std::filesystem::path& file);

// What the game will hear, without the silence that the format adds. Throws when the file is no MP3.
Audio readMp3(const std::filesystem::path& file);
