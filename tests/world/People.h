#pragma once

#include "world/World.h"

namespace world {

int lastLevel(); // that the build has packed

// Somebody who is to play.
struct Player {
    std::string network = "fbm", id = "100000";
    int level = 1, gold = 30;
    int friends = 6;   // who play: first the other players of this network, then 100001, 100002 ..., on levels round his own
    int invitable = 3; // friends who do not: 200001, 200002 ...
};

// Makes him, his friends and their accounts; who exists already keeps what he has. He is the one who logs in next on his network.
void join(World& world, const Player& player);
std::string nextLogin(World& world, const std::string& network); // without a `join` before, a Player as he comes

// As his network knows him, or absent: id, first_name, last_name, female, birthday {day, month, year}, online, plays, friends
// (their ids). Live.
Value person(World& world, const std::string& network, const std::string& id);
std::vector<std::string> friendsOf(const Value& person, World& world, const std::string& network, bool playing);
std::string photoOf(const World& world, const Value& person); // its address

// As the game server keeps him, a new one if need be: user, user_boosters, levels (all three as in a save), mail_in, mail_out,
// friends_lock, user_lock, and what the commands add. Live, with the lives that have come back and the time that amulets have
// left.
Value account(World& world, const std::string& network, const std::string& id);
bool hasAccount(World& world, const std::string& network, const std::string& id);
Value itemOf(const Value& account, int id); // its entry in user_boosters; a new one has the count 0
void add(Value record, const char* member, std::int64_t amount);
void addLives(const Value& account, int count); // or takes them; within 0 and the limit

} // namespace world
