#pragma once

#include "world/People.h"

// What the login pages and interfaces of VK, OK and Mail.ru share.
namespace world {

// State "tokens", by token: network, id, when it was `issued`. Every token holds the word "secret", for tests that search the
// log.
std::string issueToken(World& world, const std::string& network, const std::string& id);
Value ownerOf(World& world, const std::string& network, const std::string& token); // a person, or absent

// A page with the links "ok" and "cancel"; none for an empty address.
Response choicePage(const std::string& title, const std::string& question, const std::string& ok, const std::string& cancel);
Response loginPage(World& world, const std::string& network, const std::string& title, const std::string& ok,
                   const std::string& cancel);

Value idsOfFriends(World& world, const std::string& network, const Value& person, bool onlyPlaying);
Value profilesOf(World& world, const std::string& network, const std::string& ids,
                 Value (*own)(const World&, const Value& person));
std::string birthdayOf(const Value& person, const char* form); // {0} day, {1} month, {2} year
Value errorRecord(int code, const char* message);

} // namespace world
