#pragma once

#include "base/Timestamp.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

// Stores what the game server has sent about the current tournament of the minesweeper mini-game. This class also counts down
// `timeLeft` and `timeBeforeNextGame` every second.
class MinerManager : public rt::CallbackOwner {
public:
    static constexpr int STATUS_FAIL = 0, STATUS_WIN = 1;
    static constexpr int TIME_TO_NEXT_GAME = Timestamp::DAY;
    // Kinds of top lists. Only the big list shows the players' photos.
    static constexpr const char* SMALL_TOP = "small";
    static constexpr const char* BIG_TOP = "big";

    static MinerManager& instance();

    static inline int timeLeft = 7000;           // seconds until the tournament ends
    static inline int timeBeforeNextGame = 7000; // seconds until the player gets new free games
    static inline int freeGames = 0, freeAttempts = 0;
    static constexpr int defaultRank = 99;
    static inline int totalStars = 0, playerRank = defaultRank;
    static inline int costTip = 9;   // price of a hint, in gold
    static inline int costGame = 19; // price of a game, in gold, if no free game is left
    // Tells which list `topList` contains: the list without photos (SMALL_TOP) or with photos (BIG_TOP). Null: not loaded yet.
    static inline rt::Value miner_type = nullptr;
    // The best players of the tournament, as records {id, name, place, stars, photo, me}. `me` is true in the player's own
    // record.
    static inline rt::Value topList = rt::Value::list();
    static inline bool isGoToMap = false; // true: after the current game, show the map without opening the lobby
    bool isStarting = false;              // true while the data for the lobby is loading

    static bool isEnabled() { return enabled_; }
    static void setEnabled(bool on); // also shows or hides the mini-game's button on the map
    static void clearPlayerData();   // resets the player's free games, stars and place, and empties the top list
    static void addStars(int count); // adds newly won stars to `totalStars` and to the player's entry in the top list
    static bool onStartGame();       // uses up one free game; returns false if the player has no free game
    static bool canAskForHelp() { return !friendsToAsk().empty(); }
    static SocApiUsers friendsToAsk(); // returns the friends whom the player can ask for help after touching a mine

    void setData(const rt::Value& minerData);
    void updateFromServer(const rt::Value& data);
    // True while the players' names and photos for the top list are loading, but for 3 seconds at most.
    bool waitCallBackAPI() const { return areProfilesLoading_; }

private:
    struct Profile {
        std::string name, photoUrl;
    };

    void applyServerData(const rt::Value& data);
    void storeTopListWithoutPhotos(const rt::Value& list);
    void storeTopListWithPhotos(const rt::Value& list);
    void loadProfiles(const std::vector<std::string>& playerIds);
    void onProfilesLoaded(const SocApiUsers& users);
    void tick();
    static void endTournament();

    static inline bool enabled_ = false;
    std::map<std::string, Profile> profiles_; // key: the player's id in the social network
    bool areProfilesLoading_ = false;
    rt::TimerId countdownTimer_ = 0, profileTimeoutTimer_ = 0;
};

} // namespace hollyfen
