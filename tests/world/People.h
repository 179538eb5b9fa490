#pragma once

#include "world/World.h"

namespace world {

int highestLevel();

// Describes a player for the function `addPlayer`.
struct Player {
    std::string network = "fbm", id = "100000";
    int level = 1, gold = 30;
    // Number of friends who play this game. These are players from earlier calls of `addPlayer`, or new players with the ids
    // 100001, 100002 and so on.
    int friends = 6;
    // Number of friends who do not play this game yet. Their ids are 200001, 200002 and so on.
    int invitableFriends = 3;
};

// Creates the player, the player's friends, and their accounts if they do not exist. This player will be the next to log in to
// the social network.
void addPlayer(World& world, const Player& player);
// Returns the id of the player who will log in to this social network next. Creates a default player if `addPlayer` was not
// called for this network.
std::string idOfNextPlayerToLogIn(World& world, const std::string& network);

// Returns a person's profile on the social network, or an absent value if the id is unknown. Changes to the returned record
// change the profile.
Value person(World& world, const std::string& network, const std::string& id);
// A person on a social network either plays this game, or can be invited to play it.
enum class PersonKind { Player, Invitable };
// Returns the ids of all friends of this kind.
std::vector<std::string> friendIds(const Value& person, World& world, const std::string& network, PersonKind kind);
std::string photoUrlOf(const World& world, const Value& person); // returns the URL of the person's photo

// Returns the player's account at the game server. Creates the account if it does not exist. Changes to the returned record
// change the account.
Value account(World& world, const std::string& network, const std::string& id);
bool hasAccount(World& world, const std::string& network, const std::string& id);
// Returns the item's record in the account's list `user_boosters`. If there is none, creates a record with a count of 0.
Value getOrCreateItem(const Value& account, int id);
void addAmount(Value record, const char* member, std::int64_t amount);
// Adds lives to the account, or removes lives if `count` is negative. The number of lives stays between 0 and the player's
// maximum.
void addLives(const Value& account, int count);

} // namespace world
