#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Reads and writes whole files below one folder. Paths are relative, with "/" as separator; a path that leads out of the folder
// is rejected and logged. A file is written under a temporary name and renamed once its data is on the disk. Missing folders are
// created. A change to a file waits for earlier writes of the same file, so the last call wins.
class Files {
public:
    explicit Files(std::string root, bool writable = true);
    const std::string& root() const { return root_; }
    std::optional<std::string> read(std::string_view path) const;
    bool exists(std::string_view path) const;
    bool write(std::string_view path, std::string_view data);
    // Writes a file on another thread. `done` is called once, in a later frame. `Sync::Now` waits until the data is on the
    // disk. `Sync::WithNext` does not wait, which is faster for many files. A power cut may damage such files until the next
    // file with `Sync::Now` is written, because that write also brings all earlier files to the disk. So if one file marks the
    // others as complete, write that file last and with `Sync::Now`.
    enum class Sync { Now, WithNext };
    void writeLater(std::string path, std::string data, Owner* owner, std::function<void(bool written)> done,
                    Sync sync = Sync::Now);
    bool append(std::string_view path, std::string_view data);
    bool remove(std::string_view path); // a file, or a folder with its contents; also true if nothing was there
    bool rename(std::string_view from, std::string_view to);
    std::vector<std::string> list(std::string_view folder) const; // names of files and folders, sorted
    std::int64_t size(std::string_view path) const;               // -1: no such file
    std::int64_t freeSpace() const;

private:
    std::optional<std::string> resolve(std::string_view path) const;
    std::optional<std::string> resolveForChange(std::string_view path) const;
    std::optional<std::string> change(std::string_view path) const; // also waits for earlier writes of the file
    std::string root_;
    bool writable_;
};

Files& storage(); // the player's folder: progress, downloaded assets, logs
Files& bundle();  // the program's folder with its data files, read-only

// Sets the folder of storage(), which also contains the stores and secrets. Must be called before anything is read from it.
void setStorageFolder(const std::string& folder);
bool isPlayersFolder(); // false if a test or the driver has set another folder for storage()
// Reserves the folder of storage() for this process. False if another running game uses the folder: the two games would overwrite
// each other's progress.
bool claimStorage();
// true if claimStorage() has made sure that no other game on this computer uses the folder. This works even if the folder's file
// system does not support locks.
bool holdsStorage();
std::string userDataFolder(const std::string& program); // the system's usual folder for the data of `program`

void endFileWrites(); // waits until writeLater() has written all files

} // namespace rt
