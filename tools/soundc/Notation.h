#pragma once

#include "Score.h"

#include <filesystem>

// What the texts of a folder describe. The notation is explained in art/sound/README.md.
struct Songbook {
    std::vector<Sound> sounds;
    std::vector<std::string> faults; // "file:line: what is wrong"; a sound with a fault is left out
};

Songbook readSongbook(const std::filesystem::path& folder);
