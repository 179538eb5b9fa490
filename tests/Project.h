#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

// The project's root folder, derived from the path of the running program, which is in build/bin/. If the build passed the
// folder as a compiler option instead, two checkouts of the project could not share the compiler cache.
inline const std::string PROJECT_FOLDER =
    std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path().string();

// Returns a path in the temporary folder that no other process uses, because the path contains the user id and the process id.
// Deletes the files that an earlier process with the same process id has possibly left at this path.
inline std::filesystem::path scratchPath(const std::string& name) {
    const auto path =
        std::filesystem::temp_directory_path() / (name + "-" + std::to_string(getuid()) + "-" + std::to_string(getpid()));
    std::filesystem::remove_all(path);
    return path;
}
