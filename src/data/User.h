#pragma once

#include "data/BaseData.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

class SocApiUser;

// The current player, stored in `Main::player`. The data comes from the server, or from the save if the game is offline.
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

    // The highest level that the player has unlocked. setLevel() ignores levels that do not exist.
    int level() const { return level_; }
    void setLevel(int level);
    // The level that the player has selected last, to which the map scrolls. By default, this is the same as level().
    int currentLevel() const;
    void setCurrentLevel(int level) { currentLevel_ = std::uint32_t(level); }
    int timeLeftForNewLife() const { return timeLeftForNewLife_; }
    void setTimeLeftForNewLife(int seconds); // values above DEFAULT_LIFE_REFILL_TIME are reduced to this limit
    int coins() const { return coins_; }
    void setCoins(int coins);
    int action_seeds() const { return hasBoughtOfferPack_; }
    // `bought`: 1 if the player has bought a special offer. Once the stored value is 1, it stays 1.
    void setHasBoughtOfferPack(int bought);

    int life = 0;
    int max_life = 0;
    int life_time = 0;                   // time when the next life began to refill, see Timestamp::serverTime()
    int first_vip = 0;                   // 1 if the player has used the special VIP offer for first-time buyers
    int first_vip_duration = 0;          // seconds until the offer for the first purchase ends; 0 or less: it has ended
    std::string user_id;                 // the player's id on the game server
    std::string network_id;              // the player's id in the social network
    std::shared_ptr<SocApiUser> socData; // the player's profile in the social network; set when the player logs in
    int score = 0;
    int hasPlayedBefore = 0; // 0 if the player has never played before; any other number if they have played before
    int need_tutorial = 0;
    // Number of friends whom the player has overtaken on the map, as last counted for the quests; -1: not counted yet.
    int friends_behind = -1;
    int friends_list_actions = 0;
    std::string haveHelpOnJammedLevel; // id of the friend who helps the player with the current level; empty: no friend helps
    std::string ab_test;
    rt::Value mail_complete; // the requests that the player has already answered, as a list of records {to_user_id}
    // Key: number of a level. Value: time in milliseconds when the player last posted about this level in the social network.
    rt::Value tweet_list = rt::Value::record();
    // Index: number of a level. Value: how often the player has started the level.
    rt::Value level_played = rt::Value::list();

    std::uint32_t secondsSinceRegistration() const;
    void setSecondsSinceRegistration(double seconds);
    double dayAfterRegister() const;
    void addLevelToPlayed(int number);
    bool isLevelPlayed(int number) const; // returns true if the player has started the level at least twice

    bool canBuy(int price) const { return coins_ >= price; }
    bool canAddCoins(int amount) const { return coins_ + std::int64_t(amount) >= 0; }
    void addCoins(int amount);
    bool canBuyActionCoinsPack() const { return hasBoughtOfferPack_ == 0; }

protected:
    std::vector<Field> fields() override;

private:
    static constexpr std::uint32_t unset = 0xFFFFFFFF;
    void readRegistration(const rt::Value& value);

    std::optional<double> registeredAt_; // see rt::wallClock()
    int level_ = 0;
    std::uint32_t currentLevel_ = unset;
    int timeLeftForNewLife_ = DEFAULT_LIFE_REFILL_TIME;
    int coins_ = 0;
    int hasBoughtOfferPack_ = 0;
};

} // namespace hollyfen
