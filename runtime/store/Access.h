#pragma once

#include <string>
#include <string_view>

namespace rt {

// Returns the first folder without write permission, or an empty text. Checks `root`, its subfolder `path` and all folders in
// `path`.
std::string unwritableFolder(const std::string& root, std::string_view path);

} // namespace rt
