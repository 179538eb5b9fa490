#include "level/mechanics/relief/EasementManager.h"

#include "base/log/Log.h"
#include "data/BallType.h"
#include "level/Game.h"
#include "level/LevelTargets.h"
#include "level/mechanics/relief/EasementData.h"
#include "level/mechanics/relief/EasementEvent.h"
#include "runtime/data/Random.h"
#include "server/Connection.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int maxMovesLeft = 10, neededMovePurchases = 2;
// To help the player, getPercent() adds 1 to the weight of some types of pieces, so that they fall more often. It skips a type
// whose weight is already 2.
constexpr double favouredWeight = 2;
constexpr const char* vegetableNames[] = {"pepper", "watermelon", "pumpkin", "tomato", "aubergine", "melon"};

bool isNeeded(const RequiredItemVO& item) {
    return (BallType::isBaseType(item.primeType) || BallPrimeType::isFromSuperGroup(item.primeType)) &&
           !levelTargets().isQuestElementTypeComplete(item.ballPrimeType->type);
}

} // namespace

void EasementManager::checkStartData(Game& game) {
    game_ = &game;
    lowerScoreBorder_ = EasementData::scoreBorders.at(0);
    upperScoreBorder_ = EasementData::scoreBorders.at(1);
    if (EasementData::isAlreadyActive) {
        on(EasementEvent::CHANGE_GENERATION, this, &EasementManager::getPercent);
        return;
    }
    boostersNeeded_ = EasementData::findValue(EasementData::USED_BOOSTERS);
    if (EasementData::findCondition(EasementData::BOUGHT_LIVES)) on(EasementEvent::BUY_LIFES, this, &EasementManager::onBuyLives);
    if (EasementData::findCondition(EasementData::BOUGHT_MOVES)) on(EasementEvent::BUY_MOVE, this, &EasementManager::onBuyMove);
    if (EasementData::findCondition(EasementData::USED_BOOSTERS))
        on(EasementEvent::USE_BOOSTER, this, &EasementManager::onUseBooster);
}

void EasementManager::onFieldUnlocked(const Game& game) {
    if (game.type != Game::ON_TIME && game.movesLeft() <= maxMovesLeft)
        instance().dispatch(EasementEvent::CHANGE_GENERATION, game.score);
}

void EasementManager::onBuyLives() { enableEasement(EasementEvent::BUY_LIFES); }

void EasementManager::onBuyMove(rt::Event& event) {
    if (++movePurchaseCount_ < neededMovePurchases) return;
    enableEasement(EasementEvent::BUY_MOVE);
    getPercent(event);
}

void EasementManager::onUseBooster(rt::Event& event) {
    if (event.data.integer() >= boostersNeeded_) enableEasement(EasementEvent::USE_BOOSTER);
}

void EasementManager::enableEasement(const char* condition) {
    off(condition);
    Connection::enableEasement();
    on(EasementEvent::CHANGE_GENERATION, this, &EasementManager::getPercent);
}

void EasementManager::getPercent(rt::Event& event) {
    off(EasementEvent::CHANGE_GENERATION);
    const int score = event.data.integer();
    for (const int kind : chooseFavouredTypes(score <= lowerScoreBorder_ ? START : score <= upperScoreBorder_ ? MIDDLE : FINAL)) {
        const auto chance = std::ranges::find(game_->elementsChances, kind, &LevelData::Chance::code);
        if (chance == game_->elementsChances.end() || chance->weight == favouredWeight) continue;
        Log::add("Change generation:", kind, BallType::isBaseType(kind) ? vegetableNames[kind - 1] : "");
        ++chance->weight;
    }
}

// Chooses the types of pieces that will fall more often: first types that the level's targets still need, then melon and tomato,
// then random types.
std::vector<int> EasementManager::chooseFavouredTypes(std::size_t count) const {
    std::vector<int> chosen, others;
    for (const RequiredItemVO& item : levelTargets().requiredItems())
        if (chosen.size() < count && isNeeded(item)) chosen.push_back(item.ballPrimeType->type);
    for (const LevelData::Chance& chance : game_->elementsChances) others.push_back(chance.code);
    for (const int kind : {BallType::MELON, BallType::TOMATO})
        if (std::erase(others, kind) > 0 && chosen.size() < count && !std::ranges::count(chosen, kind)) chosen.push_back(kind);
    while (chosen.size() < count && !others.empty()) {
        // The last type in `others` is never chosen, unless it is the only type.
        const auto drawn = others.begin() + int(rt::gameplayRandom().fraction() * double(others.size() - 1));
        chosen.push_back(*drawn);
        others.erase(drawn);
    }
    return chosen;
}

} // namespace hollyfen
