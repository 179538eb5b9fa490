#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// Our own statistics. The game calls these functions in many places. But nothing is sent before `init` is called, and the game
// never calls it. Numbers below 0 and an empty `payFrom` are left out of an event.
class OrvoStatWrapper {
public:
    // Where the player has paid: with gold (PAY) or with real money (REAL). "ACTION" is a special offer.
    static constexpr int PAY_FROM_SHOP = 1, PAY_FROM_GAME = 2, PAY_FROM_ACTION = 3, PAY_FROM_MINER = 4;
    static constexpr int REAL_FROM_MAP = 1, REAL_FROM_GAME = 2, REAL_FOR_ACTION = 3, REAL_FROM_MINER = 4;

    // Events that have no function of their own in OrvoStatWrapper. Our server does not accept them, so they are not sent.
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
    static const CustomEvent* customEvent(); // null before `init`

    // `values` is a list in this order: gender, age, friends, inviter, country, test group, referrer, type. Values at the end of
    // the list may be missing.
    static void trackLaunch(const rt::Value& values = {});
    static void trackAdCompaniesClick(const std::string& referrer);
    static void trackAdCompaniesInstall(const std::string& referrer);
    // `completion`: how much of the level was completed, in percent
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
    // `value` -1: a sequence number is sent instead.
    static void trackCustom(const std::string& type, int value, const std::string& extra = {});
    static void trackCounter(const std::string& type);
};

} // namespace hollyfen
