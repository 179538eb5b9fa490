#pragma once

#include "world/World.h"

namespace world {

int lastLevel(); // returns the highest level of the game

// Describes a player for the function `join`.
struct Player {
    std::string network = "fbm", id = "100000";
    int level = 1, gold = 30;
    // Number of friends who play this game. If possible, the friends are players for whom a test has already called `join`. The
    // others are new players with the ids 100001, 100002 and so on, whose levels are near the player's level.
    int friends = 6;
    // Number of friends who do not play this game yet. Their ids are 200001, 200002 and so on.
    int invitable = 3;
};

// Creates the player, the player's friends, and all their accounts. Existing accounts stay unchanged. The next login to this
// social network will be a login of this player.
void join(World& world, const Player& player);
// Returns the id of the player who will log in to this social network next. This is the last player for whom `join` was called.
// If `join` was not called for this network yet, creates a player with the default values of `Player`.
std::string nextLogin(World& world, const std::string& network);

// Returns a person's profile on the social network, or an absent value if the id is unknown. The profile has the members id,
// first_name, last_name, female, birthday {day, month, year}, online, plays (true if the person plays this game) and friends (a
// list of ids). Changes to the returned record change the profile.
Value person(World& world, const std::string& network, const std::string& id);
std::vector<std::string> friendsOf(const Value& person, World& world, const std::string& network, bool playing);
std::string photoOf(const World& world, const Value& person); // returns the URL of the person's photo

// Returns the player's account at the game server. Creates the account if it does not exist, and updates its lives and the
// remaining time of its amulets. The account has the members user, user_boosters and levels (as in a save), mail_in, mail_out,
// friends_lock, user_lock, and everything that commands add. Changes to the returned record change the account.
Value account(World& world, const std::string& network, const std::string& id);
bool hasAccount(World& world, const std::string& network, const std::string& id);
// Returns the item's record in the account's list `user_boosters`. If there is none, creates a record with a count of 0.
Value itemOf(const Value& account, int id);
void add(Value record, const char* member, std::int64_t amount);
// Adds lives to the account, or removes lives if `count` is negative. The number of lives stays between 0 and the player's
// maximum.
void addLives(const Value& account, int count);

} // namespace world
