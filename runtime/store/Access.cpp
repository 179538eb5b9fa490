#include "runtime/store/Access.h"

#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace rt {
namespace {

// Returns true if the player cannot create files in `folder`, or if `folder` is not a folder.
bool isUnwritable(const fs::path& folder) { return ::access((folder / ".").c_str(), W_OK | X_OK) != 0; }

} // namespace

// Called when the game starts, to find out whether the game can write its files. Returns the first folder in which the player has
// no write permission, or an empty text if there is no such folder. Checks `root`, its subfolder `path` and all folders inside
// `path`.
std::string findUnwritableFolder(const std::string& root, std::string_view path) {
    std::error_code error; // with this parameter, the functions below throw no exceptions

    // Check `root`. If it does not exist yet, the game will create it, and must be able to write to the nearest folder above it
    // that exists. A broken link with the same name also counts as existing, because the game could not create the folder.
    fs::path existing = root;
    while (!fs::exists(fs::symlink_status(existing, error)) && existing.has_relative_path()) existing = existing.parent_path();
    const bool canUseRoot = !isUnwritable(existing);
    if (!canUseRoot) return root;

    // Check the subfolder.
    const fs::path subfolder = fs::path(root) / path;
    if (fs::exists(subfolder, error) && isUnwritable(subfolder)) return subfolder;

    // Check all folders inside the subfolder.
    for (fs::recursive_directory_iterator entry(subfolder, error), end; !error && entry != end; entry.increment(error))
        if (entry->is_directory(error) && isUnwritable(entry->path())) return entry->path();
    return {};
}

} // namespace rt
