#pragma once

#include "runtime/data/Value.h"

#include <set>
#include <string>
#include <vector>

namespace levelcheck {

// The levels that the user has selected with words such as "7", "16-30" or "--location 2". If the user gives no such words, all
// levels are selected.
class LevelFilter {
public:
    // Adds the levels that words[at] selects. Returns false if words[at] selects no levels. After "--location", also reads the
    // next word and increases `at`.
    bool readArgument(const std::vector<std::string>& words, std::size_t& at);
    bool areAllLevelsSelected() const { return levelNumbers_.empty(); }
    // Returns copies of the selected levels. Each copy also contains the level's number as `id`, because the game needs this key.
    rt::Value selectedLevels(const rt::Value& levels) const;

private:
    std::set<int> levelNumbers_;
};

} // namespace levelcheck
