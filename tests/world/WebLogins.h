#pragma once

#include "world/People.h"

// Shared code for the login pages and APIs of VK, OK and Mail.ru.
namespace world {

// Adds the token to the state "tokens", with its network, its owner's id and the time when it was `issued`. Every token
// contains the word "secret", so that tests can search the log for leaked tokens.
std::string issueToken(World& world, const std::string& network, const std::string& id);
// the person who owns the token; absent if the token is invalid
Value ownerOf(World& world, const std::string& network, const std::string& token);

// A page with the links "ok" and "cancel". A link with an empty address is left out.
Response choicePage(const std::string& title, const std::string& question, const std::string& ok, const std::string& cancel);
Response loginPage(World& world, const std::string& network, const std::string& title, const std::string& ok,
                   const std::string& cancel);

Value idsOfFriends(World& world, const std::string& network, const Value& person, bool onlyPlaying);
Value profilesOf(World& world, const std::string& network, const std::string& ids,
                 Value (*own)(const World&, const Value& person));
std::string birthdayOf(const Value& person, const char* form); // {0} day, {1} month, {2} year
Value errorRecord(int code, const char* message);

} // namespace world
