#pragma once

#include "data/Event.h"
#include "store/Stores.h"

#include <string>

namespace hollyfen {

// Not built yet.
class Connection {
public:
    static rt::Dispatcher& GLOBAL_DISPATCHER() {
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static inline int ACTION_COINS_COUNT = 100; // gold of the sale pack "sell_out"

    static rt::Value load(const std::string& network = "no") { return rt::stores().open("as/" + network); }
    static bool save(const rt::Value&, const std::string& = {}) { return !rt::stores().flush(); }
    static void sendSaveToMobServer(bool = false, const std::string& = {}) {}
    static void updateAmulet() {}
    static void up() {}
    static void openLocation() {}
};

} // namespace hollyfen
