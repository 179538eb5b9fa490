#pragma once

#include "drive/Driver.h"

#include <span>
#include <string>
#include <vector>

namespace drive {

// The arguments of a command.
class Words {
public:
    explicit Words(std::vector<std::string> words) : words_(std::move(words)) {}
    bool left() const { return next_ < words_.size(); }
    std::string text();
    std::string text(std::string otherwise) { return left() ? text() : otherwise; }
    std::string rest(); // all remaining words as one text
    double number();
    double number(double otherwise) { return left() ? number() : otherwise; }
    std::int64_t whole(std::int64_t least, std::int64_t most);
    std::int64_t whole(std::int64_t least, std::int64_t most, std::int64_t otherwise) {
        return left() ? whole(least, most) : otherwise;
    }
    rt::Point point(const Driver& driver); // two numbers, or the path of an object to touch
    // Throws a Refusal if arguments are left. Commands call this before they change anything, so that a rejected command has
    // no effect.
    void end() const;
    template <class T>
    T last(T read) const {
        end();
        return read;
    }

private:
    std::vector<std::string> words_;
    std::size_t next_ = 0;
};

enum class When { BeforeStart, Always, Running };

struct Command {
    const char* name;
    const char* arguments;
    When when;
    const char* does;
    std::string (*run)(Driver& driver, Words& words); // returns the answer; throws a Refusal if the command fails
};

std::span<const Command> runtimeCommands();
std::span<const Command> gameCommands(); // parts of the game add their commands here

std::span<const Command> playerCommands();
std::span<const Command> worldCommands();
// Returns the commands that restore the world, settings and modules in the new process after "quit" or "kill".
std::vector<std::string> handOverWorld(const Driver& driver);

std::string contentOf(const std::string& path); // the content of a file that a command names

// Runs commands, one per line. Prints the lines of each answer, followed by "ok" or "error: why".
class Console {
public:
    Console(Driver& driver, std::vector<std::span<const Command>> tables) : driver_(driver), tables_(std::move(tables)) {}
    bool obey(const std::string& line); // false if the command failed
    std::string answer(const std::string& line);

private:
    Driver& driver_;
    std::vector<std::span<const Command>> tables_;
};

} // namespace drive
