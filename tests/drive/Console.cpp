#include "drive/Console.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>

namespace drive {

std::string Arguments::readText() {
    if (!hasMore()) throw ActionError("an argument is missing");
    return arguments_[next_++];
}

std::string Arguments::readRest() {
    std::string all = readText();
    while (hasMore()) all += " " + readText();
    return all;
}

void Arguments::expectEnd() const {
    if (hasMore()) throw ActionError("unexpected argument: " + arguments_[next_]);
}

double Arguments::readNumber() {
    const std::string word = readText();
    double value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(value))
        throw ActionError(word + " is not a number");
    return value;
}

std::int64_t Arguments::readInteger(std::int64_t least, std::int64_t most) {
    const std::string word = readText();
    std::int64_t value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error != std::errc() || end != word.data() + word.size() || value < least || value > most)
        throw ActionError(fmt::format("{} is not a whole number from {} to {}", word, least, most));
    return value;
}

rt::Point Arguments::readPoint(const Driver& driver) {
    const std::string word = readText();
    --next_;
    if (word.find_first_not_of("-.0123456789") != std::string::npos) return driver.touchPoint(readText());
    const double x = readNumber();
    return {x, readNumber()};
}

std::string readFile(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw ActionError("cannot read " + path);
    std::stringstream text;
    text << file.rdbuf();
    return text.str();
}

bool Console::execute(const std::string& line) {
    try {
        const std::string lines = runCommand(line);
        std::cout << lines << (lines.empty() || lines.ends_with('\n') ? "" : "\n") << "ok" << std::endl;
        return true;
    } catch (const std::exception& failure) { // catch all exceptions, so that the test driver continues after any failure
        std::string why = failure.what();
        std::ranges::replace(why, '\n', ' ');
        std::cout << "error: " << why << std::endl;
        return false;
    }
}

std::string Console::runCommand(const std::string& line) {
    std::istringstream stream(line);
    std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    if (words.empty() || words[0].starts_with('#')) return {};
    const std::string name = words[0];
    words.erase(words.begin());
    Arguments arguments(std::move(words));
    for (const auto table : tables_) {
        const auto command = std::ranges::find_if(table, [&](const Command& row) { return row.name == name; });
        if (command == table.end()) continue;
        if (command->availability == Availability::WhileRunning && !driver_.isRunning())
            throw ActionError("start the game first");
        if (command->availability == Availability::BeforeStart && driver_.isRunning())
            throw ActionError("the game is already running");
        if (!*command->arguments) arguments.expectEnd();
        return command->run(driver_, arguments);
    }
    std::string help;
    for (const auto table : tables_)
        for (const Command& row : table) help += fmt::format("{:14}{:37}{}\n", row.name, row.arguments, row.description);
    if (name == "help") return help;
    throw ActionError("unknown command " + name + "; type \"help\" to list all commands");
}

} // namespace drive
