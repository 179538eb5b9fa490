#pragma once

#include "base/Timestamp.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

// What the game server has told of the tournament, for the whole run. Between its answers the two times are counted down here.
class MinerManager : public rt::Owner {
public:
    static constexpr int STATUS_FAIL = 0, STATUS_WIN = 1;
    static constexpr int TIME_TO_NEXT_GAME = Timestamp::DAY;
    static constexpr const char* SMALL_TOP = "small"; // names only
    static constexpr const char* BIG_TOP = "big";     // players of the social network, with their photos

    static MinerManager& instance();

    static inline int timeLeft = 7000, timeBeforeNextGame = 7000; // seconds
    static inline int freeGames = 0, freeAttempts = 0;
    static constexpr int lastPlace = 99;
    static inline int totalStars = 0, place = lastPlace;
    static inline int costTip = 9, costGame = 19;        // gold
    static inline rt::Value miner_type = nullptr;        // kind of the last top list
    static inline rt::Value topList = rt::Value::list(); // records: id, name, place, stars, photo, me
    static inline bool isGoToMap = false;                // no lobby after this game
    bool isStarting = false;                             // the lobby is loading

    static bool enabled() { return enabled_; }
    static void setEnabled(bool on); // the map's button follows
    static void forget();            // what the player has reached
    static void addStars(int count); // which he has won
    static bool onStartGame();       // true: it has taken a free game
    static bool canAskForHelp() { return !friendsToAsk().empty(); }
    static SocApiUsers friendsToAsk();

    void setData(const rt::Value& minerData);
    void up(const rt::Value& data);
    bool waitCallBackAPI() const { return rt::timers().running(profileWait_); } // the top list's profiles are on their way

private:
    struct Profile {
        std::string name, photo;
    };

    void applyNews(const rt::Value& data);
    void takeSmallTop(const rt::Value& list);
    void takeBigTop(const rt::Value& list);
    void onProfiles(const SocApiUsers& users);
    void tick();

    static inline bool enabled_ = false;
    std::map<std::string, Profile> profiles_; // by network id
    rt::TimerId countdown_ = 0, profileWait_ = 0;
};

} // namespace hollyfen
