#pragma once

#include "data/BaseData.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

class SocApiUser;

// The current player. `Main::player` is the only instance in use. It is filled from the `user` object of server responses.
// Offline, this object comes from the local save.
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

    // The highest unlocked level. Setting a level beyond the end of the map has no effect.
    int level() const { return level_; }
    void setLevel(int level);
    // The level selected last, to which the map scrolls. It may differ from the level being played. Equals `level()` until it is
    // set.
    int currentLevel() const;
    void setCurrentLevel(int level) { currentLevel_ = std::uint32_t(level); }
    int timeLeftForNewLife() const { return timeLeftForNewLife_; }
    void setTimeLeftForNewLife(int seconds); // larger values are reduced to DEFAULT_LIFE_REFILL_TIME
    int coins() const { return coins_; }
    void setCoins(int coins);
    int action_seeds() const { return actionSeeds_; }
    void setActionSeeds(int bought); // 1: the player has bought a gold offer; after that, the value never changes

    int life = 0;
    int max_life = 0;
    int life_time = 0;                   // when the current life began to refill (game clock)
    int first_vip = 0;                   // 1 once the first-buy VIP offer was taken
    int first_vip_duration = 0;          // seconds left of the first-buy VIP offer; 0 or less: expired
    std::string user_id;                 // id on the game server
    std::string network_id;              // id on the social network
    std::shared_ptr<SocApiUser> socData; // set at sign-in
    int score = 0;
    int hero = 0; // 0: a new player
    int need_tutorial = 0;
    int friends_behind = -1; // number of overtaken friends that the quest has already counted; -1: not initialised
    int friends_list_actions = 0;
    std::string haveHelpOnJammedLevel; // id of the friend who helps on the level where the player is stuck; empty: none
    std::string ab_test;
    rt::Value mail_complete;                    // list of {to_user_id}
    rt::Value tweet_list = rt::Value::record(); // by level number: time of the last wall post about the level, in ms
    rt::Value level_played = rt::Value::list(); // by level number: how often it was started

    std::uint32_t registered() const; // seconds since registration; stored as `register`
    void setRegistered(double seconds);
    double dayAfterRegister() const;
    void addLevelToPlayed(int number);
    bool isLevelPlayed(int number) const; // true if the level was started before the current attempt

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
