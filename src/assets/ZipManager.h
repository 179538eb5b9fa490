#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Zip.h"
#include "runtime/store/Files.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Unpacks the downloaded archives into the player's folder, one file per frame, so that the loading screen stays animated. An
// archive is rejected as a whole if it is damaged or contains a path outside the assets' folder.
class ZipManager : public rt::Owner {
public:
    static constexpr const char* ZIP_COMPLETE = "zipComplete"; // every file is written
    static constexpr const char* ZIP_ERROR = "zipError";       // the archive was rejected; no other event follows
    static constexpr const char* DISK_FULL = "diskFull";       // a file could not be written; no other event follows
    static constexpr const char* FOLDER = "android/";          // the folder of all assets

    rt::Dispatcher dispatcher;
    double bytes = 0; // written from the current archive

    void setupZip(std::string file, rt::Files::Sync sync);
    void deleteZip();
    void clearZip(); // the manager must not be used afterwards

private:
    static bool isFile(std::string_view name) { return name.find('.') != name.npos; }
    static bool isAllowed(std::string_view name);
    void onFrame();
    void write(rt::zip::Entry& entry);
    void finishWhenDone();
    void fail(const std::string& reason, const char* event = ZIP_ERROR);

    std::string file_;
    rt::Files::Sync sync_ = rt::Files::Sync::Now; // how the unpacked files are written
    std::vector<rt::zip::Entry> entries_;
    std::size_t visited_ = 0;
    int writing_ = 0;
    int archive_ = 0; // number of the current archive; if a rejected archive's writes finish late, they are ignored
};

} // namespace hollyfen
