#include "LevelCheck.h"

#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <fmt/format.h>

namespace levelcheck {

using namespace hollyfen;

namespace {

constexpr int seeds = 100;

bool opensWithAMove(const rt::Value& record, int seed) {
    rt::seedRandom(std::uint64_t(seed));
    const auto level = rt::make<BubbleMain>(rt::Value::record({{"level", record}}));
    const bool hasMove = !BubbleSuggest(*level->field()).getSuggestedComboCells().empty();
    level->dispose();
    return hasMove;
}

} // namespace

std::vector<Problem> checkStarts(const rt::Value& levels) {
    std::vector<Problem> problems;
    for (const auto& [number, level] : levels.members()) {
        rt::Value record = level.copy();
        record.set("id", std::stoi(number));
        for (int seed = 1; seed <= seeds; ++seed) {
            if (opensWithAMove(record, seed)) continue;
            problems.push_back(
                {std::stoi(number), "crysMap", fmt::format("no start with a possible move was found, seed {}", seed)});
            break;
        }
    }
    return problems;
}

} // namespace levelcheck
