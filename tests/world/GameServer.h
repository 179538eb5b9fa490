#pragma once

#include "world/People.h"

namespace world {

// One command to the game server, with a good signature. The offline progress that it brought is in the account already.
struct Call {
    World& world;
    Value record; // parameters and common fields
    std::string network, id;
    Value account; // of the caller; a guest's is that of his device on the network "no"
    Value answer = Value::record();

    Value operator[](const char* parameter) const { return record[std::string_view(parameter)]; }
    Value accountOf(const std::string& other) const { return world::account(world, network, other); }
    void tell(std::initializer_list<const char*> members); // of the account, in the answer; of the items those that he has
    void tellPlayer() { tell({"user", "user_boosters", "levels"}); }
    std::vector<Value> friendsAccounts() const; // of those in `friends_list` who have one
    bool isRefused() const;                     // as the state "refused" says under the command's name
};

// A source file enters its commands with `const Commands commands{{"name", function}, ...};`. Several files may name the same
// command, "auth" above all: each adds to the one answer. A command that nobody names is answered with an empty record.
struct Command {
    const char* name;
    void (*run)(Call& call);
};
struct Commands {
    Commands(std::initializer_list<Command> commands);
};

void post(World& world, const std::string& network, const std::string& from, const std::string& to, int requestType,
          int value = 1);
// `content`: names to amounts, as in {"seeds": 20, "booster_2": 1, "life": 1}. The game itself is the sender "0".
void sendGift(World& world, const std::string& network, const std::string& from, const std::string& to, Value content,
              int price = 0);

} // namespace world
