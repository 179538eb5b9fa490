#pragma once

#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The small things that outlive the game: named stores of keys and values. A store opens with its first use and stays open; what
// has changed reaches the disk with the next "save_progress".
class SharedManager {
public:
    static constexpr const char* LANG = "lang";
    static constexpr const char* HAS_SYNCHRONIZED = "hasSynchronized";
    static constexpr const char* VERSION_GAME = "versionGame";

    static constexpr const char* KEY_COOKIES = "fernhold/cookies"; // the main settings
    static constexpr const char* KEY_UINFO = "as/uinfo";
    static constexpr const char* KEY_PUSH = "pushSettings";
    static constexpr const char* KEY_LAST_SN_CONNECT = "me/last_sn_connect";
    static constexpr const char* KEY_COMPETITION = "CompetitionDialog";

    static void init();                                                        // before any other call
    static rt::Value getSetting(std::string_view store, std::string_view key); // absent when it was never written
    static void setSetting(std::string_view store, std::string_view key, rt::Value value);
    // A present value is given as it is, also null or false. A default of null is not stored.
    static rt::Value getOrSetSettingByDefaultVal(std::string_view store, std::string_view key, rt::Value byDefault = nullptr);
    static bool hasData(std::string_view store, std::string_view key);
    static rt::Value getStoreData(std::string_view store); // the live record: what changes in it changes the store
    static void clear(std::string_view store = "all");     // "all": every store that this run has opened
    static void flushData();
};

} // namespace hollyfen
