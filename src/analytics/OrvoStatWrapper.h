#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// Our own statistics. The game reports to it everywhere, but it stays silent until somebody calls `init`. A number below 0 is not
// sent, nor is an empty `payFrom`.
class OrvoStatWrapper {
public:
    static constexpr int PAY_FROM_SHOP = 1, PAY_FROM_GAME = 2, PAY_FROM_ACTION = 3, PAY_FROM_MINER = 4;   // gold
    static constexpr int REAL_FROM_MAP = 1, REAL_FROM_GAME = 2, REAL_FOR_ACTION = 3, REAL_FROM_MINER = 4; // money

    // Named events that have no place among the others. Our server does not take them, so they go nowhere.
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
    static const CustomEvent* customEvent(); // none before `init`

    // A list of as many as are known: gender, age, friends, inviter, country, test group, referrer, type.
    static void trackLaunch(const rt::Value& values = {});
    static void trackAdCompaniesClick(const std::string& referrer);
    static void trackAdCompaniesInstall(const std::string& referrer);
    static void trackMissionStarted(int level, int completion = -1); // percent of it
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
    static void trackCustom(const std::string& type, int value, const std::string& extra = {}); // -1: a running number
    static void trackCounter(const std::string& type);
};

} // namespace hollyfen
