#pragma once

#include "world/People.h"

namespace world {

// A correctly signed command. A save in the command was already copied into `account`.
struct Call {
    World& world;
    Value record; // the parameters of the command, and the fields that all commands have
    std::string network, id;
    // The sender's account. All guests of a device share one account.
    Value account;
    Value answer = Value::record();

    Value operator[](const char* parameter) const { return record[std::string_view(parameter)]; }
    Value accountOf(const std::string& other) const { return world::account(world, network, other); }
    // Copies these members of the account into `answer`. The game does not receive boosters with a count of 0.
    void tell(std::initializer_list<const char*> members);
    void tellPlayer() { tell({"user", "user_boosters", "levels"}); }
    // Returns the accounts of the friends in the command's parameter `friends_list`. Friends without an account are left out.
    std::vector<Value> friendsAccounts() const;
    // Returns true if a test has called `world.state("refused").set(command, true)`.
    bool isRefused() const;
};

// To register commands, write `const Commands commands{{"name", function}, ...};`. A command may have several functions.
struct Command {
    const char* name;
    void (*run)(Call& call);
};
struct Commands {
    Commands(std::initializer_list<Command> commands);
};

// Sends a request (for example for a life) to another player.
void post(World& world, const std::string& network, const std::string& from, const std::string& to, int requestType,
          int value = 1);
// Sends a gift such as {"seeds": 20, "booster_2": 1}. "seeds" means gold. If `from` is "0", the game sends the gift.
void sendGift(World& world, const std::string& network, const std::string& from, const std::string& to, Value content,
              int price = 0);

} // namespace world
