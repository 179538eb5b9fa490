#include "runtime/store/Access.h"

#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace rt {
namespace {

// Returns true if the player cannot create files in `folder`, or if `folder` is not a folder.
bool isUnwritable(const fs::path& folder) { return ::access((folder / ".").c_str(), W_OK | X_OK) != 0; }

} // namespace

std::string findUnwritableFolder(const std::string& root, std::string_view path) {
    std::error_code error;
    // If `root` does not exist yet, check whether it can be created in the nearest existing folder above it.
    fs::path existing = root;
    while (!fs::exists(fs::symlink_status(existing, error)) && existing.has_relative_path()) existing = existing.parent_path();
    if (isUnwritable(existing)) return root;

    const fs::path subfolder = fs::path(root) / path;
    if (fs::exists(subfolder, error) && isUnwritable(subfolder)) return subfolder;
    for (fs::recursive_directory_iterator entry(subfolder, error), end; !error && entry != end; entry.increment(error))
        if (entry->is_directory(error) && isUnwritable(entry->path())) return entry->path();
    return {};
}

} // namespace rt
