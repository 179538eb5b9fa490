#pragma once

#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Named key-value stores for settings and saved games. Changes are written to disk by `flushData`, or by the event
// BodyEvent::SAVE_PROGRESS.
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

    static void init();                                                        // starts to listen for BodyEvent::SAVE_PROGRESS
    static rt::Value getSetting(std::string_view store, std::string_view key); // returns an absent value if there is no such key
    static void setSetting(std::string_view store, std::string_view key, rt::Value value);
    // Returns the stored value, which can also be null or false. If there is no such key, returns `byDefault`, and also stores it
    // unless it is null.
    static rt::Value getOrSetSettingByDefaultVal(std::string_view store, std::string_view key, rt::Value byDefault = nullptr);
    static bool hasData(std::string_view store, std::string_view key);
    // Returns the store's record itself, not a copy: a change to this record is a change to the store.
    static rt::Value getStoreData(std::string_view store);
    static void clear(std::string_view store = "all"); // deletes all values of one store, or of all open stores ("all")
    static void flushData();
};

} // namespace hollyfen
