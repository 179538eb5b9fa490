#include "LevelFilter.h"

#include <cstdio>

namespace levelcheck {

namespace {
constexpr int levelsPerLocation = 15, maxLevelNumber = 10'000;
}

// Reads an argument of the command line that selects levels, such as "7", "16-30" or "--location 2". Returns false if words[at]
// is another argument. After "--location", also reads the next word, and increases `at`.
bool LevelFilter::readArgument(const std::vector<std::string>& words, std::size_t& at) {
    int first = 0, last = 0; // numbers of the first and last selected level

    const bool isNumberOrRange = words[at].find_first_not_of("0123456789-") == std::string::npos;
    // A location is a part of the game's map with 15 levels. For example, location 2 contains the levels 16 to 30.
    if (words[at] == "--location") {
        last = std::stoi(words.at(++at)) * levelsPerLocation;
        first = last - levelsPerLocation + 1;
    } else if (isNumberOrRange) {
        const int numberCount = std::sscanf(words[at].c_str(), "%5d-%5d", &first, &last);
        if (numberCount == 1) last = first; // a single level, such as "7"
    }

    // Add the levels to the selection. If the argument does not select levels, `first` is still 0.
    const bool isValid = first >= 1 && last >= first && last <= maxLevelNumber;
    if (!isValid) return false;
    for (int number = first; number <= last; ++number) levelNumbers_.insert(number);
    return true;
}

// Returns copies of the levels that the user has selected on the command line. `levels`: all levels of the game, with their
// numbers as keys.
rt::Value LevelFilter::selectedLevels(const rt::Value& levels) const {
    rt::Value chosen = rt::Value::record();
    for (const auto& [key, level] : levels.members()) {
        if (!areAllLevelsSelected() && !levelNumbers_.contains(std::stoi(key))) continue; // the user has not selected this level
        rt::Value record = level.copy();
        if (record.isRecord()) record.set("id", std::stoi(key)); // the game expects the level's number as `id`
        chosen.set(key, record);
    }
    return chosen;
}

} // namespace levelcheck
