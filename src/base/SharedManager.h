#pragma once

#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Named key-value stores for settings and saved games. A store is opened on first use and stays open. Changes are written to disk
// by `flushData` and by the event BodyEvent::SAVE_PROGRESS.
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

    static void init();                                                        // must be called first
    static rt::Value getSetting(std::string_view store, std::string_view key); // an absent value if the key does not exist
    static void setSetting(std::string_view store, std::string_view key, rt::Value value);
    // Returns the stored value, even if it is null or false. If the key does not exist, stores and returns `byDefault`, unless
    // that is null.
    static rt::Value getOrSetSettingByDefaultVal(std::string_view store, std::string_view key, rt::Value byDefault = nullptr);
    static bool hasData(std::string_view store, std::string_view key);
    static rt::Value getStoreData(std::string_view store); // not a copy: changing the record changes the store
    static void clear(std::string_view store = "all");     // "all": all stores that are open
    static void flushData();
};

} // namespace hollyfen
