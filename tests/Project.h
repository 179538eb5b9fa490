#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

// The project's root folder, derived from the path of the running program, which is in build/bin/. The build does not pass the
// folder as a compiler option, because then two checkouts of the project could not share the compiler cache.
inline const std::string PROJECT_FOLDER =
    std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path().string();

// Returns a path in the temporary folder that no other process uses. The path contains the user id and the process id. If an
// earlier process with the same id has crashed and left files at this path, deletes these files.
inline std::filesystem::path scratchPath(const std::string& name) {
    const auto path =
        std::filesystem::temp_directory_path() / (name + "-" + std::to_string(getuid()) + "-" + std::to_string(getpid()));
    std::filesystem::remove_all(path);
    return path;
}
