#pragma once

#include "world/People.h"

// Shared code for the login pages and APIs of VK, OK and Mail.ru.
namespace world {

// Creates an access token for a person. Every token contains the word "secret", so that tests can search the game's log for
// leaked tokens.
std::string issueToken(World& world, const std::string& network, const std::string& id);
// Returns the profile of the person who owns the token. The value is absent if the token is invalid.
Value tokenOwner(World& world, const std::string& network, const std::string& token);

// Returns a page with two links, whose HTML ids are "ok" and "cancel". A link with an empty address is left out.
Response choicePage(const std::string& title, const std::string& question, const std::string& ok, const std::string& cancel);
Response loginPage(World& world, const std::string& network, const std::string& title, const std::string& ok,
                   const std::string& cancel);

Value idsOfAllFriends(const Value& person);
Value idsOfPlayingFriends(World& world, const std::string& network, const Value& person); // only friends who play this game
// Returns a list of profiles. `createProfile` creates a profile in the format of the network, but without the person's names.
Value profilesOf(World& world, const std::string& network, const std::string& ids,
                 Value (*createProfile)(const World&, const Value& person));
// Returns the person's birthday in the format `form`, in which {0} stands for the day, {1} for the month and {2} for the year.
std::string birthdayOf(const Value& person, const char* form);
Value errorRecord(int code, const char* message);

} // namespace world
