#include "assets/ZipManager.h"

#include "base/log/Log.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"

#include <algorithm>

namespace hollyfen {

// Called for each file name in a downloaded archive, before the archive is unpacked. Returns false if the file would be written
// outside the folder with the game's pictures. An attacker may have changed the archive.
bool ZipManager::isAllowed(std::string_view name) {
    if (!looksLikeFile(name)) return true; // a name without a dot is treated as a folder, and folders are never written

    if (!name.starts_with(ASSET_FOLDER) || name.find_first_of("\\:") != name.npos) return false;

    // Check all names between the slashes, because ".." could lead out of the folder.
    for (std::size_t from = 0; from <= name.size();) {
        const std::size_t slash = std::min(name.find('/', from), name.size());
        if (name.substr(from, slash - from) == "..") return false;
        from = slash + 1;
    }

    return true;
}

// Called with a downloaded archive, a ZIP file with pictures. Reads the whole archive into memory. Then onFrame() writes its
// files to the disk, one in each game step. `sync` tells whether the game waits until each file has really reached the disk.
void ZipManager::setupZip(std::string file, rt::Files::Sync sync) {
    stop(); // an earlier archive may not be completely unpacked

    archiveFile_ = std::move(file);
    diskSyncMode_ = sync;

    // Check all file names first. If one of them is dangerous, the game uses nothing from this archive.
    const auto archive = rt::storage().read(archiveFile_);
    const auto names = archive ? rt::zip::entryNames(*archive) : std::nullopt;
    if (!names) return fail("this file is not a ZIP archive");
    if (!std::ranges::all_of(*names, isAllowed)) return fail("this archive contains a path outside the assets folder");

    // Unpack the archive into memory.
    auto entries = rt::zip::read(*archive);
    if (!entries) return fail("this archive is damaged");
    entries_ = std::move(*entries);

    // Start to write the files.
    rt::stage().on(rt::DisplayObject::FRAME, this, &ZipManager::onFrame);
}

// Writes one file of the archive in each game step.
void ZipManager::onFrame() {
    if (entryIndex_ < entries_.size()) {
        rt::zip::Entry& entry = entries_[entryIndex_];
        ++entryIndex_;
        if (!entry.isFolder && looksLikeFile(entry.name)) writeToDisk(entry);
    }
    finishIfDone();
}

// Writes one file of the archive to the disk. This happens in the background, so several files can be waiting at the same time.
void ZipManager::writeToDisk(rt::zip::Entry& entry) {
    ++pendingWrites_;

    // Called when the file is written. After the last file, finishIfDone() reports that the archive is completely unpacked.
    const auto onWritten = [this, archive = currentArchiveId_](bool isWritten) {
        if (archive != currentArchiveId_) return; // this archive was stopped, for example because another of its files has failed
        --pendingWrites_;
        if (!isWritten) return fail("a file from this archive cannot be written", DISK_FULL);
        finishIfDone();
    };

    // Start to write. `diskSyncMode_` tells whether to wait until the file has really reached the disk.
    rt::storage().writeLater(entry.name, std::move(entry.data), this, onWritten, diskSyncMode_);
}

void ZipManager::finishIfDone() {
    if (entryIndex_ < entries_.size() || pendingWrites_ > 0) return;
    stop();
    dispatcher.dispatch(ZIP_COMPLETE);
}

// Stops unpacking, so that another archive can be unpacked.
void ZipManager::stop() {
    rt::stage().off(rt::DisplayObject::FRAME, this, &ZipManager::onFrame);
    entries_.clear();
    entryIndex_ = 0;
    pendingWrites_ = 0;
    ++currentArchiveId_; // writeToDisk() then ignores the files that are still being written
}

void ZipManager::fail(const std::string& reason, const char* event) {
    Log::e("[ZipManager]", archiveFile_, "::", reason);
    stop();
    dispatcher.dispatch(event);
}

void ZipManager::deleteZip() {
    if (!rt::storage().remove(archiveFile_)) Log::w("[ZipManager] deleteZip ::", archiveFile_, "cannot be deleted");
}

void ZipManager::clearZip() {
    rt::stage().off(rt::DisplayObject::FRAME, this, &ZipManager::onFrame);
    dispatcher.removeAllListeners();
    stopCallbacks();
}

} // namespace hollyfen
