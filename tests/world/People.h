#pragma once

#include "world/World.h"

namespace world {

int lastLevel(); // the highest level in this build

// A player whom `join` creates.
struct Player {
    std::string network = "fbm", id = "100000";
    int level = 1, gold = 30;
    // friends who play: first the other players of this network, then 100001, 100002 ..., on levels near the player's
    int friends = 6;
    int invitable = 3; // friends who do not play: 200001, 200002 ...
};

// Creates the player, their friends and all accounts. Existing accounts stay unchanged. This player is the next to log in on
// their network.
void join(World& world, const Player& player);
// the id of the player who logs in next; without an earlier `join`, creates a default Player
std::string nextLogin(World& world, const std::string& network);

// The person's profile on the network: id, first_name, last_name, female, birthday {day, month, year}, online, plays, friends
// (a list of ids). Absent if the id is unknown. The record is live: changes apply to the world.
Value person(World& world, const std::string& network, const std::string& id);
std::vector<std::string> friendsOf(const Value& person, World& world, const std::string& network, bool playing);
std::string photoOf(const World& world, const Value& person); // the photo's URL

// The player's account at the game server; created if missing. Members: user, user_boosters, levels (all three as in a save),
// mail_in, mail_out, friends_lock, user_lock, and what the commands add. The record is live. Its lives and the remaining time
// of amulets are up to date.
Value account(World& world, const std::string& network, const std::string& id);
bool hasAccount(World& world, const std::string& network, const std::string& id);
Value itemOf(const Value& account, int id); // the item's entry in user_boosters; created with the count 0 if missing
void add(Value record, const char* member, std::int64_t amount);
// a negative count removes lives; the result stays between 0 and the player's maximum
void addLives(const Value& account, int count);

} // namespace world
