#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// Reports events to our own statistics service. The game never calls init(), so nothing is sent.
// Parameters below 0 are left out of the event.
class OrvoStatWrapper {
public:
    // Values for `payFrom`: where the player has paid with gold (PAY_...) or with real money (REAL_...).
    // ACTION is a special offer, and MINER is the minesweeper mini-game.
    static constexpr int PAY_FROM_SHOP = 1, PAY_FROM_GAME = 2, PAY_FROM_ACTION = 3, PAY_FROM_MINER = 4;
    static constexpr int REAL_FROM_MAP = 1, REAL_FROM_GAME = 2, REAL_FOR_ACTION = 3, REAL_FROM_MINER = 4;

    // The functions of this class do nothing, because our statistics server does not accept their events.
    class CustomEvent {
    public:
        void levelWinBoast(int level, const std::string& extra = {}, int value = -1) const {
            send("level_win_boast", level, extra, value);
        }
        void questStat(const std::string& type, int value, const std::string& extra = {}, int value2 = -1) const {
            send(type, value, extra, value2);
        }
        void askAddMoves() const { send("inv_bonus", 0, "from_prefail"); }
        void askAddMovesMinesweeper() const { send("inv_bonus", 0, "from_prefail_miner"); }

    private:
        void send(const std::string& /*type*/, int /*value*/, const std::string& /*extra*/, int /*value2*/ = -1) const {}
    };

    OrvoStatWrapper() = delete;

    static void init(const std::string& userId, const std::string& appKey, const std::string& secret = {},
                     bool production = false);
    static const CustomEvent* customEvent(); // returns null before init() is called

    // `values`: a list with gender, age, number of friends, inviter, country, test group, referrer and type, in this order. The
    // list may be shorter.
    static void trackLaunch(const rt::Value& values = {});
    static void trackAdCompaniesClick(const std::string& referrer);
    static void trackAdCompaniesInstall(const std::string& referrer);
    // For the next four functions, `completion` is the completed part of the level in percent. trackMissionWon() ignores this
    // parameter.
    static void trackMissionStarted(int level, int completion = -1);
    static void trackMissionWon(int level, int completion = -1);
    static void trackMissionFailed(int level, int completion = -1);
    static void trackMissionAborted(int level, int completion = -1);
    static void trackPaymentVirtual(int price, int amount, const std::string& abGroup, int level, int item = -1,
                                    const std::string& payFrom = {});
    static void trackPaymentReal(int price, int amount, const std::string& abGroup, int level, int item = -1,
                                 const std::string& payFrom = {});
    static void trackPost(const std::string& type);
    static void trackRequest(const std::string& fromUser, const std::string& toUsers);
    static void trackUseBooster(int booster, int level, int replay = -1);
    // If `value` is -1, the event contains a counter instead: 0 in the first such event, 1 in the second, and so on.
    static void trackCustom(const std::string& type, int value, const std::string& extra = {});
    static void trackCounter(const std::string& type);
};

} // namespace hollyfen
