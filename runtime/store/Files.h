#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Reads and writes whole files in one folder and its subfolders. Paths are relative, with "/" as separator. A path that leads out
// of the folder is rejected and logged. write() first writes a temporary file, and renames this file when its data is on the
// disk. Missing folders are created. Changes to the same file are made in the order of the calls, even if one of the calls is
// writeLater().
class Files {
public:
    explicit Files(std::string root, bool writable = true);
    const std::string& root() const { return root_; }
    std::optional<std::string> read(std::string_view path) const;
    bool exists(std::string_view path) const;
    bool write(std::string_view path, std::string_view data);
    // Like write(), but writes the file on another thread. When the write has finished or failed, `done` is called on the game's
    // thread. Until then, read() may return the old contents.
    //
    // With `Sync::Now`, `done` is called when the file's data is on the disk. `Sync::WithNext` does not wait for the disk, which
    // is faster for many files, but a power cut may damage these files. They are safe when writeLater() has written the next file
    // with `Sync::Now`, because this also brings the data of all earlier files to the disk. So if one file marks the others as
    // complete, write that file last and with `Sync::Now`.
    enum class Sync { Now, WithNext };
    void writeLater(std::string path, std::string data, Owner* owner, std::function<void(bool written)> done,
                    Sync sync = Sync::Now);
    bool append(std::string_view path, std::string_view data);
    bool remove(std::string_view path); // deletes a file, or a folder with its contents; also true if there was nothing to delete
    bool rename(std::string_view from, std::string_view to);
    std::vector<std::string> list(std::string_view folder) const; // names of files and folders, sorted
    std::int64_t size(std::string_view path) const;               // bytes; -1: there is no such file
    std::int64_t freeSpace() const;

private:
    std::optional<std::string> resolve(std::string_view path) const;
    std::optional<std::string> resolveForChange(std::string_view path) const;
    // Like resolveForChange(), but also waits until writeLater() has finished writing the file.
    std::optional<std::string> change(std::string_view path) const;
    std::string root_;
    bool writable_;
};

Files& storage(); // the player's folder: progress, downloaded assets, logs
Files& bundle();  // the program's folder with its data files, read-only

// Sets the folder of storage(). Stores and Secrets save their data in the same folder. Must be called before anything is read
// from this folder.
void setStorageFolder(const std::string& folder);
bool isPlayersFolder(); // false if a test or the test driver has set another folder for storage()
// Reserves the folder of storage() for this process, so that two processes of the game cannot overwrite each other's progress.
// Returns false if another process already uses the folder.
bool claimStorage();
// Returns true if claimStorage() has made sure that no other process on this computer uses the folder. This works even if the
// folder's file system does not support locks.
bool holdsStorage();
std::string userDataFolder(const std::string& program); // the system's usual folder for the data of `program`

void endFileWrites(); // waits until all files passed to writeLater() are written, then ends the writer's thread

} // namespace rt
