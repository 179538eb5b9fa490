#pragma once

#include "runtime/data/CallbackOwner.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Reads and writes whole files in one folder and its subfolders. Paths are relative to this folder. Paths that lead out of the
// folder are rejected.
class Files {
public:
    explicit Files(std::string root, bool writable = true);
    const std::string& rootFolder() const { return rootFolder_; }
    std::optional<std::string> read(std::string_view path) const;
    bool exists(std::string_view path) const;
    bool write(std::string_view path, std::string_view data); // creates missing folders; if writing fails, the old file remains
    // For writeLater(). `Now` waits until the data is on the disk. `Later` does not wait, which is faster for many files. A
    // power cut can then damage these files until a later write with `Now` has succeeded.
    enum class Sync { Now, Later };
    // Writes the file on another thread, then calls `done` on the game's thread. Until then, read() may return the old contents,
    // and a write() to the same file blocks.
    void writeLater(std::string path, std::string data, CallbackOwner* owner, std::function<void(bool written)> done,
                    Sync sync = Sync::Now);
    bool append(std::string_view path, std::string_view data);
    bool remove(std::string_view path); // deletes a file, or a folder with its contents; also true if there was nothing to delete
    bool rename(std::string_view from, std::string_view to);
    std::vector<std::string> list(std::string_view folder) const; // names of files and folders, sorted
    std::int64_t size(std::string_view path) const;               // bytes; -1: there is no such file
    std::int64_t freeSpace() const;

private:
    std::optional<std::string> resolvePath(std::string_view path) const;
    std::optional<std::string> resolveWritablePath(std::string_view path) const;
    // Like resolveWritablePath(), but also waits until writeLater() has finished writing the file.
    std::optional<std::string> waitUntilWritable(std::string_view path) const;
    std::string rootFolder_;
    bool writable_;
};

Files& storage();      // the player's folder: progress, downloaded assets, logs
Files& programFiles(); // the program's folder with its data files, read-only

// Sets the folder of storage(). DataStores and Secrets save their data in the same folder. Must be called before anything is read
// from this folder.
void setStorageFolder(const std::string& folder);
bool usesDefaultStorageFolder(); // false if a test or the test driver has set another folder for storage()
// Reserves the folder of storage(), so that no other process overwrites the player's progress. Returns false if another process
// already uses the folder.
bool lockStorage();
// Returns true if lockStorage() has made sure that no other process on this computer uses the folder. lockStorage() can do this
// even if the folder's file system does not support file locks.
bool hasStorageLock();
std::string userDataFolder(const std::string& program); // the system's usual folder for the data of `program`

void finishFileWrites(); // waits until all files passed to writeLater() are written, then ends the writer's thread

} // namespace rt
