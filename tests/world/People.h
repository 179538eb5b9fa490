#pragma once

#include "world/World.h"

namespace world {

int lastLevel(); // returns the highest level of the game

// Describes a player for the function addPlayer().
struct Player {
    std::string network = "fbm", id = "100000";
    int level = 1, gold = 30;
    // Number of friends who play this game. New friends get the ids 100001, 100002 and so on.
    int friends = 6;
    // Number of friends who do not play yet. Their ids are 200001, 200002 and so on.
    int invitable = 3;
};

// Creates the player with friends and accounts. The next login uses this player.
void addPlayer(World& world, const Player& player);
// Returns the id from the last addPlayer(). Creates a default player if needed.
std::string nextLogin(World& world, const std::string& network);

// Returns a reference to a person's profile; absent if the id is unknown.
Value person(World& world, const std::string& network, const std::string& id);
std::vector<std::string> friendsOf(const Value& person, World& world, const std::string& network, bool playing);
std::string photoOf(const World& world, const Value& person); // returns the URL of the person's photo

// Returns a reference to the player's account at the game server. Creates a missing account.
Value account(World& world, const std::string& network, const std::string& id);
bool hasAccount(World& world, const std::string& network, const std::string& id);
// Returns the item's record in `user_boosters`. Creates a missing record with a count of 0.
Value itemOf(const Value& account, int id);
void add(Value record, const char* member, std::int64_t amount);
// Adds `count` lives. The result stays between 0 and the player's maximum.
void addLives(const Value& account, int count);

} // namespace world
