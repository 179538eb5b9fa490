#include "runtime/store/Access.h"

#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace rt {
namespace {

// Returns true if the game can create files in `folder`. Returns false if `folder` is not a folder.
bool isWritable(const fs::path& folder) {
    const fs::path sameFolder = folder / "."; // does not exist if `folder` is a file
    return ::access(sameFolder.c_str(), W_OK | X_OK) == 0;
}

bool pathExists(const fs::path& path) { // by a folder, a file or a broken link
    std::error_code ignored;
    return fs::exists(fs::symlink_status(path, ignored));
}

// Returns true if the game can create files in `folder`, or can create this folder if it does not exist yet.
bool canUseOrCreate(fs::path folder) {
    // A missing folder must be created in its parent. So go up until something exists at this path. Stop at the top, where the
    // parent is the folder itself.
    while (!pathExists(folder) && folder != folder.parent_path()) folder = folder.parent_path();
    return isWritable(folder);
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
