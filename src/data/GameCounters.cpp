#include "data/GameCounters.h"

#include "base/Hash.h"
#include "base/log/Log.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <array>

namespace hollyfen {

namespace {

constexpr std::array countedPieceTypes{1, 2, 3, 4, 5, 6, 10}; // types of pieces: the vegetables and the butterfly

Hash<std::string, int> counts; // the keys come from counterKeyOf()

// Returns an empty text if this kind of event is not counted.
std::string counterKeyOf(std::string_view kind, int type) {
    const bool isCountedPiece = std::ranges::find(countedPieceTypes, type) != countedPieceTypes.end();
    if (kind == GameCounters::BALL && isCountedPiece) return GameCounters::COLLECT + std::to_string(type);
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
    counts[key] += amount;
}

void GameCounters::postBoosterCountsToFacebook() {
    constexpr std::string_view prefix = USE_BOOSTER;
    for (const auto& [key, count] : counts) {
        if (!key.starts_with(prefix)) continue;
        const int boosterId = std::stoi(key.substr(prefix.size()));
        PellSocApi::fbAction(FBAction::USE_A_BOOSTER, rt::Value::record({{"id", boosterId}, {"count", count}}));
    }
}

} // namespace hollyfen
