#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Progress of the quests, in the save of the network. Not built yet.
class QuestMobileLocalStorage : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change"; // the manager reads its quests again
    static inline bool lockSaveToSever = false;
    void migrateFromBinary() {}
    void syncFromSave(const rt::Value&, const rt::Value&) {}
    void sync() {}
};

} // namespace hollyfen
