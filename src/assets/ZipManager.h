#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Zip.h"
#include "runtime/store/Files.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Unpacks one downloaded archive after the other into the player's folder, one file a frame, so that the loading screen goes on
// moving. An archive that is damaged, or that would write anywhere but among the assets, is refused whole.
class ZipManager : public rt::Owner {
public:
    static constexpr const char* ZIP_COMPLETE = "zipComplete"; // every file is written
    static constexpr const char* ZIP_ERROR = "zipError";       // nothing more comes of this archive
    static constexpr const char* DISK_FULL = "diskFull";       // nor here: a file of it cannot be written
    static constexpr const char* FOLDER = "android/";          // where all assets lie

    rt::Dispatcher dispatcher;
    double bytes = 0; // written for this archive

    void setupZip(std::string file, rt::Files::Sync sync);
    void deleteZip();
    void clearZip(); // the manager is not used afterwards

private:
    static bool isFile(std::string_view name) { return name.find('.') != name.npos; }
    static bool isAllowed(std::string_view name);
    void onFrame();
    void write(rt::zip::Entry& entry);
    void finishWhenDone();
    void fail(const std::string& reason, const char* event = ZIP_ERROR);

    std::string file_;
    rt::Files::Sync sync_ = rt::Files::Sync::Now; // of what is unpacked
    std::vector<rt::zip::Entry> entries_;
    std::size_t visited_ = 0;
    int writing_ = 0;
    int archive_ = 0; // its number: a late write of a refused one counts for nothing
};

} // namespace hollyfen
