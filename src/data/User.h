#pragma once

#include "data/BaseData.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

class SocApiUser;

// The signed-in player. There is one live record, `Main::player`; it is filled from the `user` object of server answers, which
// offline come from the local save.
class User : public BaseData {
public:
    static constexpr int DEFAULT_LIFE_REFILL_TIME = 1500; // seconds
    static constexpr int FRIENDS_LIST_ACTIONS_LIMIT = 30;
    static constexpr const char* TEST_GROUP_DEFAULT = "0";
    static constexpr const char* TEST_GROUP_A = "a";
    static constexpr const char* TEST_GROUP_B = "b";
    static constexpr const char* TEST_GROUP_C = "c";
    static constexpr const char* TEST_GROUP_D = "d";
    static constexpr const char* TEST_GROUP_E = "e";
    static constexpr const char* TEST_GROUP_F = "f";
    static constexpr const char* TEST_GROUP_G = "g";
    static constexpr const char* TEST_GROUP_J = "j";
    static constexpr const char* TEST_GROUP_K = "k";
    static constexpr const char* TEST_GROUP_L = "l";
    static constexpr const char* TEST_GROUP_M = "m";
    static constexpr const char* TEST_GROUP_N = "n";
    static constexpr const char* TEST_GROUP_O = "o";
    static constexpr const char* TEST_GROUP_P = "p";
    static constexpr const char* TEST_GROUP_Q = "q";
    static constexpr const char* TEST_GROUP_S = "s";
    static constexpr const char* TEST_GROUP_T = "t";
    static constexpr const char* TEST_GROUP_U = "u";
    static constexpr const char* TEST_GROUP_X = "x";
    static constexpr const char* TEST_GROUP_Y = "y";

    void updateFromObject(const rt::Value& source) override;
    void init(const rt::Value& source) { updateFromObject(source); }
    void update(const rt::Value& source) { updateFromObject(source); }

    // The highest level open to play. A value above the last level of the map is ignored.
    int level() const { return level_; }
    void setLevel(int level);
    // The level picked last, where the map stands; another may be played. `level()` until something sets it.
    int currentLevel() const;
    void setCurrentLevel(int level) { currentLevel_ = std::uint32_t(level); }
    int timeLeftForNewLife() const { return timeLeftForNewLife_; }
    void setTimeLeftForNewLife(int seconds); // at most 1500
    int coins() const { return coins_; }
    void setCoins(int coins);
    int action_seeds() const { return actionSeeds_; }
    void setActionSeeds(int bought); // 1 stays 1

    int life = 0;
    int max_life = 0;
    int life_time = 0;                   // game clock at which the present life began to refill
    int first_vip = 0;                   // 1 once the first-buy VIP offer was taken
    int first_vip_duration = 0;          // seconds left of that offer; 0 or less: over
    std::string user_id;                 // at the game server
    std::string network_id;              // at the social network
    std::shared_ptr<SocApiUser> socData; // set at sign-in
    int score = 0;
    int hero = 0; // 0: a new player
    int need_tutorial = 0;
    int friends_behind = -1; // friends overtaken on the map and already counted; -1: not counting
    int friends_list_actions = 0;
    std::string haveHelpOnJammedLevel; // friends' help waiting on the level the player is stuck on
    std::string ab_test;
    rt::Value mail_complete;                    // list of {to_user_id}
    rt::Value tweet_list = rt::Value::record(); // level number to the milliseconds of the last wall post about it
    rt::Value level_played = rt::Value::list(); // by level number: how often it was started

    std::uint32_t registered() const; // the key `register`: seconds since registration, by now
    void setRegistered(double seconds);
    double dayAfterRegister() const;
    void addLevelToPlayed(int number);
    bool isLevelPlayed(int number) const; // started at least once before the present attempt

    bool canBuy(int price) const { return coins_ >= price; }
    bool canAddCoins(int amount) const { return coins_ + std::int64_t(amount) >= 0; }
    void addCoins(int amount);
    bool canBuyActionCoinsPack() const { return actionSeeds_ == 0; }

protected:
    std::vector<Field> fields() override;

private:
    static constexpr std::uint32_t unset = 0xFFFFFFFF;
    void setRegister(const rt::Value& value);

    std::optional<double> registeredAt_; // wall clock
    int level_ = 0;
    std::uint32_t currentLevel_ = unset;
    int timeLeftForNewLife_ = DEFAULT_LIFE_REFILL_TIME;
    int coins_ = 0;
    int actionSeeds_ = 0;
};

} // namespace hollyfen
