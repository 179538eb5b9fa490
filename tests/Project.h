#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

// The project's root folder, found at run time from the path of this program, which is in build/bin/. If the path were compiled
// in as a macro, two checkouts could not share the compiler cache.
inline const std::string PROJECT_FOLDER =
    std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path().string();

// Returns a path in the temporary folder that no other process uses. Deletes everything that already exists at this path.
inline std::filesystem::path scratchPath(const std::string& name) {
    const auto path =
        std::filesystem::temp_directory_path() / (name + "-" + std::to_string(getuid()) + "-" + std::to_string(getpid()));
    std::filesystem::remove_all(path);
    return path;
}
