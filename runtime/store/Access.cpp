#include "runtime/store/Access.h"

#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace rt {
namespace {

// Returns true if the game can create files in `folder`. Returns false if `folder` is not a folder.
bool isWritable(const fs::path& folder) { return ::access((folder / ".").c_str(), W_OK | X_OK) == 0; }

// Returns true if the game can create files in `folder`, or can create this folder if it does not exist yet.
bool canUseOrCreate(const fs::path& folder) {
    std::error_code ignored;
    const bool isNameTaken = fs::exists(fs::symlink_status(folder, ignored)); // by a folder, a file or a broken link
    const bool hasParent = folder.has_relative_path(); // false for "/", and for an empty path, which means the current folder
    if (isNameTaken || !hasParent) return isWritable(folder);
    return canUseOrCreate(folder.parent_path());
}

} // namespace

// Called when the game starts, to find out whether the game can write its files. Returns the first folder in which the player has
// no write permission, or an empty text if there is no such folder. Checks `root`, its subfolder `path` and all folders inside
// `path`.
std::string findUnwritableFolder(const std::string& root, std::string_view path) {
    if (!canUseOrCreate(root)) return root;

    // Check the subfolder. It may not exist yet.
    std::error_code error; // with this parameter, the functions below throw no exceptions
    const fs::path subfolder = fs::path(root) / path;
    if (fs::exists(subfolder, error) && !isWritable(subfolder)) return subfolder;

    // Check all folders inside the subfolder.
    for (fs::recursive_directory_iterator entry(subfolder, error), end; !error && entry != end; entry.increment(error))
        if (entry->is_directory(error) && !isWritable(entry->path())) return entry->path();
    return {};
}

} // namespace rt
