#pragma once

#include "base/Timestamp.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

// The game server's data about the mini-game's tournament, kept until the application exits. Between the server's responses, this
// class counts down `timeLeft` and `timeBeforeNextGame`.
class MinerManager : public rt::Owner {
public:
    static constexpr int STATUS_FAIL = 0, STATUS_WIN = 1;
    static constexpr int TIME_TO_NEXT_GAME = Timestamp::DAY;
    static constexpr const char* SMALL_TOP = "small"; // a top list without photos
    static constexpr const char* BIG_TOP = "big";     // a top list with names and photos from the social network

    static MinerManager& instance();

    // Seconds until the tournament ends, and until the player gets new free games.
    static inline int timeLeft = 7000, timeBeforeNextGame = 7000;
    static inline int freeGames = 0, freeAttempts = 0;
    static constexpr int lastPlace = 99;
    static inline int totalStars = 0, place = lastPlace;
    static inline int costTip = 9, costGame = 19; // prices of a hint and of a game, in gold
    static inline rt::Value miner_type = nullptr; // SMALL_TOP or BIG_TOP: the kind of `topList`
    // Records with id, name, place, stars, photo and me (true for the player).
    static inline rt::Value topList = rt::Value::list();
    static inline bool isGoToMap = false; // true: the lobby does not open after this game
    bool isStarting = false;              // true while the lobby's data is loading

    static bool enabled() { return enabled_; }
    static void setEnabled(bool on); // also shows or hides the mini-game's button on the map
    static void forget();            // deletes the player's results and the top list
    static void addStars(int count); // adds stars that the player has won to the top list
    static bool onStartGame();       // uses up a free game; false: there was none
    static bool canAskForHelp() { return !friendsToAsk().empty(); }
    static SocApiUsers friendsToAsk();

    void setData(const rt::Value& minerData);
    void up(const rt::Value& data);
    // True while the profiles for the top list are loading.
    bool waitCallBackAPI() const { return rt::timers().running(profileWait_); }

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
    std::map<std::string, Profile> profiles_; // key: the player's id in the social network
    rt::TimerId countdown_ = 0, profileWait_ = 0;
};

} // namespace hollyfen
