#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Zip.h"
#include "runtime/store/Files.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Unpacks the downloaded archives, one file per game step, so that the progress bar keeps moving.
class ZipManager : public rt::CallbackOwner {
public:
    static constexpr const char* ZIP_COMPLETE = "zipComplete"; // all files have been unpacked
    static constexpr const char* ZIP_ERROR = "zipError";       // damaged archive or forbidden path; no other event follows
    static constexpr const char* DISK_FULL = "diskFull";       // a file could not be written; no other event follows
    static constexpr const char* ASSET_FOLDER = "android/";    // all assets are in this folder

    rt::EventDispatcher dispatcher;

    void setupZip(std::string file, rt::Files::Sync sync); // starts to unpack the archive `file`
    void deleteZip();                                      // deletes the archive
    void clearZip(); // removes all listeners and callbacks; the ZipManager must not be used after this call

private:
    static bool looksLikeFile(std::string_view name) { return name.find('.') != name.npos; }
    static bool isAllowed(std::string_view name); // false if the file would be written outside the assets folder
    void onFrame();
    void writeToDisk(rt::zip::Entry& entry);
    void finishIfDone();
    void stop();
    void fail(const std::string& reason, const char* event = ZIP_ERROR); // stops unpacking, logs `reason` and dispatches `event`

    std::string archiveFile_;
    rt::Files::Sync diskSyncMode_ = rt::Files::Sync::Now; // Now: wait until each unpacked file has reached the disk
    std::vector<rt::zip::Entry> entries_;
    std::size_t entryIndex_ = 0; // index of the next entry to unpack
    int pendingWrites_ = 0;      // number of files that are being written in the background
    // Serial number of the current archive. Files are written in the background, so a file of an earlier archive may be finished
    // late. The serial number shows that this file does not belong to the current archive.
    int currentArchiveId_ = 0;
};

} // namespace hollyfen
