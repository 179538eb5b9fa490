#include "data/GameCounters.h"

#include "base/log/Log.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <array>
#include <map>
#include <vector>

namespace hollyfen {

namespace {

constexpr std::array countedPieceTypes{1, 2, 3, 4, 5, 6, 10}; // types of pieces: the vegetables and the butterfly

std::map<std::string, int> counts, highestCounts;
std::vector<std::string> highestCountKeys; // the keys of `highestCounts`, in the order in which they were added

std::string counterKeyOf(std::string_view kind, int type) {
    if (kind == GameCounters::BALL && std::ranges::find(countedPieceTypes, type) != countedPieceTypes.end())
        return GameCounters::COLLECT + std::to_string(type);
    if (kind == GameCounters::USE_BOOSTER) return GameCounters::USE_BOOSTER + std::to_string(type);
    return {};
}

} // namespace

void GameCounters::addToCounter(std::string_view kind, int amount, int type) {
    const std::string key = counterKeyOf(kind, type);
    if (key.empty()) {
        Log::w(fmt::format("GameCounters collect({},{},{}) unknown type:", kind, amount, type), kind);
        return;
    }
    const int count = counts[key] += amount;
    int& record = highestCounts[key];
    if (record != 0 && record >= count) return;
    record = count;
    if (std::ranges::find(highestCountKeys, key) == highestCountKeys.end()) highestCountKeys.push_back(key);
}

void GameCounters::postBoosterCounts() {
    constexpr std::string_view prefix = USE_BOOSTER;
    for (const std::string& key : highestCountKeys)
        if (key.starts_with(prefix))
            PellSocApi::fbAction(FBAction::USE_A_BOOSTER,
                                 rt::Value::record({{"id", std::stoi(key.substr(prefix.size()))}, {"count", counts[key]}}));
}

} // namespace hollyfen
