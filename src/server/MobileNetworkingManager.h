#pragma once

#include "server/services/GameServices.h"

#include <memory>
#include <string>

namespace hollyfen {

// Which network the player is connected to, and how the game gets there. Not built yet.
class MobileNetworkingManager {
public:
    static inline bool inited = false;
    static inline std::string AD_ID;                 // advertising id
    static inline std::string udid, adv_id, orvo_id; // of the device, the hashed advertising id, of the installation
    static inline std::shared_ptr<GameServices> gameService;
    static void init();
    static void connectTo(const std::string&, bool = true, bool = true) {}
    static void goOfflineWithSoc() {}
    static void tryToRestoreLastSession(bool) {}
    static void checkMoneyBack() {}
    static void submitScore(int) {}
    static void userClean(); // an empty player, who owns and has passed nothing
};

} // namespace hollyfen
