#pragma once

#include "runtime/data/Value.h"

#include <set>
#include <string>
#include <vector>

namespace levelcheck {

// The levels that are selected on the command line: "7", "16-30" or "--location 2". Without a selection: all levels.
class Selection {
public:
    bool read(const std::vector<std::string>& words, std::size_t& at); // false if words[at] selects no levels
    bool isAll() const { return numbers_.empty(); }
    rt::Value of(const rt::Value& levels) const; // copies with their `id`, which the game needs

private:
    std::set<int> numbers_;
};

} // namespace levelcheck
