#pragma once

#include <string>
#include <string_view>

namespace rt {

// Returns the first folder in which the player has no write permission, or an empty text. Checks `root`, its subfolder `path` and
// all folders inside `path`.
std::string findUnwritableFolder(const std::string& root, std::string_view path);

} // namespace rt
