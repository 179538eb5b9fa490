#pragma once

#include "runtime/data/Value.h"

#include <set>
#include <string>
#include <vector>

namespace levelcheck {

// The levels that a command line names: "7", "16-30", "--location 2". Where it names none, all are meant.
class Selection {
public:
    bool read(const std::vector<std::string>& words, std::size_t& at); // false when that word names no levels
    bool isAll() const { return numbers_.empty(); }
    rt::Value of(const rt::Value& levels) const; // copies that hold their `id`, as the game is handed them

private:
    std::set<int> numbers_;
};

} // namespace levelcheck
