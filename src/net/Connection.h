#pragma once

#include "events/NetworkEvent.h"
#include "store/Stores.h"

#include <functional>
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
    static inline std::string REPORT_URL;       // takes the players' logs
    static inline rt::Value REPORT_EMAILS_LIST; // language code to the support's address
    static inline std::string invokeArguments;  // the link that opened the game
    static inline bool IsSendAdLinkDataComplte = false;
    static inline bool passingToMapScreen = false;
    static void auth() { GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK); }
    static void sendAdLinkData() {}
    static void getSocialMail() {}
    static void getStock() {}
    static void discardStartingMinesweeper() {}
    static void startLevel(const rt::Value&, std::function<void()> started) { started(); }
    static void updateAmulet() {}
    static void up() {}
    static void openLocation() {}
};

} // namespace hollyfen
