#pragma once

#include "Score.h"

#include <filesystem>

// All sounds that are described by the texts in a folder. art/sound/README.md explains the notation.
struct Songbook {
    std::vector<Sound> sounds;
    std::vector<std::string> faults; // "file:line: what is wrong"; a sound with a fault is left out
};

Songbook readSongbook(const std::filesystem::path& folder);
