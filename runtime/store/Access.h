#pragma once

#include <string>
#include <string_view>

namespace rt {

// The first folder in which the player may not write: the root, also while it cannot be made, or one of those from `path` down.
// Empty: none.
std::string closedFolder(const std::string& root, std::string_view path);

} // namespace rt
