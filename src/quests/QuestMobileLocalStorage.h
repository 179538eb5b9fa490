#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Progress of the quests, in the save of the network. Not built yet.
class QuestMobileLocalStorage {
public:
    static inline bool lockSaveToSever = false;
    void migrateFromBinary() {}
    void syncFromSave(const rt::Value&, const rt::Value&) {}
    void sync() {}
};

} // namespace hollyfen
