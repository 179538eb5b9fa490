#pragma once

#include <string>
#include <string_view>

namespace rt {

// Returns the first folder in which the player has no write permission; empty: there is no such folder. Checks the folder `root`,
// its subfolder `path` and all folders inside `path`. If `root` does not exist and cannot be created, returns `root`.
std::string closedFolder(const std::string& root, std::string_view path);

} // namespace rt
