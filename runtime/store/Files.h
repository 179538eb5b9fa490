#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Whole files below one folder. Paths are relative, with "/"; one that would leave the folder is refused with a log line. Files
// are written beside the old one and renamed once they are on the disk, missing folders are made. What changes a file waits for
// writes of the same file that are still under way, so the last call wins.
class Files {
public:
    explicit Files(std::string root, bool writable = true);
    const std::string& root() const { return root_; }
    std::optional<std::string> read(std::string_view path) const;
    bool exists(std::string_view path) const;
    bool write(std::string_view path, std::string_view data);
    // Off the thread of the game; `done` is called in a later frame, exactly once. Many files that can be made again are written
    // faster with `Sync::WithNext`: a power cut may leave any of them in pieces, until a later one with `Sync::Now` is in its
    // place. That one may therefore vouch for them.
    enum class Sync { Now, WithNext };
    void writeLater(std::string path, std::string data, Owner* owner, std::function<void(bool written)> done,
                    Sync sync = Sync::Now);
    bool append(std::string_view path, std::string_view data);
    bool remove(std::string_view path); // a file, or a folder with all in it; true also when nothing was there
    bool rename(std::string_view from, std::string_view to);
    std::vector<std::string> list(std::string_view folder) const; // names, in order
    std::int64_t size(std::string_view path) const;               // -1: no such file
    std::int64_t freeSpace() const;

private:
    std::optional<std::string> resolve(std::string_view path) const;
    std::optional<std::string> resolveForChange(std::string_view path) const;
    std::optional<std::string> change(std::string_view path) const; // once no earlier write of it is under way
    std::string root_;
    bool writable_;
};

Files& storage(); // the player's folder: downloaded assets, logs
Files& bundle();  // what came with the program, read only

// The loop names the player's folder before anything is read from it; stores and secrets lie there too.
void setStorageFolder(const std::string& folder);
bool isPlayersFolder(); // and none that a test or the driver names
// False when another game has it: the last one to write would undo what the player has reached in the other.
bool claimStorage();
bool holdsStorage(); // since that claim no other game on this machine can have it, even where the folder keeps no locks
std::string userDataFolder(const std::string& program); // where the system keeps such things

void endFileWrites(); // waits for the last one

} // namespace rt
