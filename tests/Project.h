#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

// The folder of the checkout, found from the place of the program (build/bin/): a path in the compiler's arguments would keep the
// compiler cache from serving a second checkout.
inline const std::string PROJECT_FOLDER =
    std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path().string();

// A path of this process's own with nothing at it. Process numbers come round again, and a run that crashed leaves its saves,
// which only its user can remove.
inline std::filesystem::path scratchPath(const std::string& name) {
    const auto path =
        std::filesystem::temp_directory_path() / (name + "-" + std::to_string(getuid()) + "-" + std::to_string(getpid()));
    std::filesystem::remove_all(path);
    return path;
}
