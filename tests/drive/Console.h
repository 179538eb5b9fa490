#pragma once

#include "drive/Driver.h"

#include <span>
#include <string>
#include <vector>

namespace drive {

// Reads the arguments of a command, from the first to the last. Throws an ActionError if an argument is missing or invalid.
class Arguments {
public:
    explicit Arguments(std::vector<std::string> list) : arguments_(std::move(list)) {}
    bool hasMore() const { return next_ < arguments_.size(); }
    std::string readText();
    std::string readText(std::string otherwise) { return hasMore() ? readText() : otherwise; }
    std::string readRest(); // returns all remaining arguments as one text
    double readNumber();
    double readNumber(double otherwise) { return hasMore() ? readNumber() : otherwise; }
    std::int64_t readInteger(std::int64_t least, std::int64_t most);
    std::int64_t readInteger(std::int64_t least, std::int64_t most, std::int64_t otherwise) {
        return hasMore() ? readInteger(least, most) : otherwise;
    }
    // Reads a position: two numbers, or the path of an object that the player can touch.
    rt::Point readPoint(const Driver& driver);
    // Throws an ActionError if some arguments have not been read yet. A command must call expectEnd() or expectLast() before it
    // changes anything.
    void expectEnd() const;
    template <class T>
    T expectLast(T read) const {
        expectEnd();
        return read;
    }

private:
    std::vector<std::string> arguments_;
    std::size_t next_ = 0;
};

enum class Availability { BeforeStart, Always, WhileRunning };

struct Command {
    const char* name;
    const char* arguments;
    Availability availability;
    const char* description;
    // Returns the command's output. Throws an ActionError if the command fails.
    std::string (*run)(Driver& driver, Arguments& arguments);
};

// Each of these functions returns the commands that are defined in the file with the same name, such as RuntimeCommands.cpp.
std::span<const Command> runtimeCommands();
std::span<const Command> gameCommands();

std::span<const Command> playerCommands();
std::span<const Command> worldCommands();
// Returns the commands that restore the state of the test driver after its restart. This state includes the simulated servers,
// the server settings and the simulated modules of the device, such as the store.
std::vector<std::string> worldRestoreCommands(const Driver& driver);

std::string readFile(const std::string& path); // throws an ActionError if the file cannot be read

// Runs the commands of the test driver. After the output of each command, prints the line "ok" or "error: REASON".
class Console {
public:
    Console(Driver& driver, std::vector<std::span<const Command>> tables) : driver_(driver), tables_(std::move(tables)) {}
    bool execute(const std::string& line);           // runs a command and prints its output; returns false if the command failed
    std::string runCommand(const std::string& line); // returns the command's output; throws an exception if the command fails

private:
    Driver& driver_;
    std::vector<std::span<const Command>> tables_;
};

} // namespace drive
