#pragma once

#include "world/People.h"

namespace world {

// A correctly signed command to the simulated game server. If the command contains the player's save, the server copies the
// progress from the save into `account` before it runs the command.
struct CommandCall {
    World& world;
    Value parameters; // the parameters of the command, and the fields that all commands have
    std::string network, id;
    // The account of the player who has sent the command. All guests of a device share one account. Its network is called "no",
    // because guests use no social network.
    Value account;
    Value answer = Value::record();

    Value operator[](const char* parameter) const { return parameters[std::string_view(parameter)]; }
    Value accountOf(const std::string& other) const { return world::account(world, network, other); }
    // Copies these members of the account into `answer`. The game does not receive boosters with a count of 0.
    void addToAnswer(std::initializer_list<const char*> members);
    void addPlayerToAnswer() { addToAnswer({"user", "user_boosters", "levels"}); }
    // Returns the accounts of the friends in the command's parameter `friends_list`. Friends without an account are left out.
    std::vector<Value> friendAccounts() const;
    // Returns true if the server must refuse this command because a test has called `world.serverData("refused").set(command,
    // true)`.
    bool isRefused() const;
};

// A source file registers its commands with `const Commands commands{{"name", function}, ...};`. If several files register the
// same command, all their functions are called.
struct Command {
    const char* name;
    void (*run)(CommandCall& call);
};
struct Commands {
    Commands(std::initializer_list<Command> commands);
};

// Sends a request from one player to another, for example for a life. The receiver's game shows the request as mail.
void sendMail(World& world, const std::string& network, const std::string& from, const std::string& to, int requestType,
              int value = 1);
// Sends a gift to a player, for example {"seeds": 20, "booster_2": 1}, where "seeds" means gold. If `from` is "0", the gift comes
// from the game itself.
void sendGift(World& world, const std::string& network, const std::string& from, const std::string& to, Value content,
              int price = 0);

} // namespace world
