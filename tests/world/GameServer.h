#pragma once

#include "world/People.h"

namespace world {

// One correctly signed command to the game server. Offline progress that came with the command is already in the account.
struct Call {
    World& world;
    Value record; // parameters and common fields
    std::string network, id;
    Value account; // the caller's; for a guest: the account of the device on the network "no"
    Value answer = Value::record();

    Value operator[](const char* parameter) const { return record[std::string_view(parameter)]; }
    Value accountOf(const std::string& other) const { return world::account(world, network, other); }
    // copies these members of the account into the answer; items with a count of 0 are left out
    void tell(std::initializer_list<const char*> members);
    void tellPlayer() { tell({"user", "user_boosters", "levels"}); }
    std::vector<Value> friendsAccounts() const; // friends in `friends_list` without an account are left out
    bool isRefused() const;                     // true if the state "refused" has the value true for this command
};

// A source file registers its commands with `const Commands commands{{"name", function}, ...};`. Several files may register
// the same command, for example "auth": each function adds to the same answer. Unknown commands get an empty record.
struct Command {
    const char* name;
    void (*run)(Call& call);
};
struct Commands {
    Commands(std::initializer_list<Command> commands);
};

void post(World& world, const std::string& network, const std::string& from, const std::string& to, int requestType,
          int value = 1);
// `content` maps names to amounts, for example {"seeds": 20, "booster_2": 1, "life": 1}. Gifts from the game itself have the
// sender "0".
void sendGift(World& world, const std::string& network, const std::string& from, const std::string& to, Value content,
              int price = 0);

} // namespace world
