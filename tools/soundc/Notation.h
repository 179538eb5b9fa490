#pragma once

#include "Score.h"

#include <filesystem>

// All sounds that are defined by the text files in a folder. art/sound/README.md explains how to write these files.
struct Songbook {
    std::vector<Sound> sounds;              // without the sounds that have errors
    std::vector<std::string> errorMessages; // messages about all errors, each with the file and the line
};

Songbook readSongbook(const std::filesystem::path& folder);
