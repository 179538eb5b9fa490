#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The tournament of the mini-game. Not built yet.
class MinerManager {
public:
    static constexpr int STATUS_FAIL = 0, STATUS_WIN = 1;
    static MinerManager& instance() {
        static MinerManager manager;
        return manager;
    }
    static inline std::string miner_type; // kind of the tournament
    static inline int totalStars = 0;
    static inline bool enabled = false;
    static inline bool isGotFreeGame = false; // the player owes three stars for a free game
    bool isStarting = false;                  // the lobby is loading
    static void onStartGame() {}
    void setData(const rt::Value&) {}
    void up(const rt::Value&) {}
};

} // namespace hollyfen
