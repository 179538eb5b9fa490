#pragma once

#include "drive/Driver.h"

#include <span>
#include <string>
#include <vector>

namespace drive {

// The words after the name of a command.
class Words {
public:
    explicit Words(std::vector<std::string> words) : words_(std::move(words)) {}
    bool left() const { return next_ < words_.size(); }
    std::string text();
    std::string text(std::string otherwise) { return left() ? text() : otherwise; }
    std::string rest(); // as one text
    double number();
    double number(double otherwise) { return left() ? number() : otherwise; }
    std::int64_t whole(std::int64_t least, std::int64_t most);
    std::int64_t whole(std::int64_t least, std::int64_t most, std::int64_t otherwise) {
        return left() ? whole(least, most) : otherwise;
    }
    rt::Point point(const Driver& driver); // two numbers, or the path of a thing to be touched
    // A command that is refused must not have done half its work, so it asks whether anything follows before it begins.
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
    std::string (*run)(Driver& driver, Words& words); // the answer; what it cannot do it says in a Refusal
};

std::span<const Command> runtimeCommands();
std::span<const Command> gameCommands(); // parts of the game add their rows here

std::span<const Command> playerCommands();
std::span<const Command> worldCommands();
// For the process that takes over after "quit" and "kill": the commands that give it the same world, settings and modules.
std::vector<std::string> handOverWorld(const Driver& driver);

std::string contentOf(const std::string& path); // of a file that a command names

// Reads commands, one a line, and answers each with its lines and a last one: "ok" or "error: why".
class Console {
public:
    Console(Driver& driver, std::vector<std::span<const Command>> tables) : driver_(driver), tables_(std::move(tables)) {}
    bool obey(const std::string& line); // false: it could not be done
    std::string answer(const std::string& line);

private:
    Driver& driver_;
    std::vector<std::span<const Command>> tables_;
};

} // namespace drive
