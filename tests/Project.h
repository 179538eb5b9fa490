#pragma once

#include <filesystem>
#include <string>

// The folder of the checkout, found from the place of the program (build/bin/): a path in the compiler's arguments would keep the
// compiler cache from serving a second checkout.
inline const std::string PROJECT_FOLDER =
    std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path().string();
