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

constexpr int fewMovesLimit = 10, requiredMovePurchases = 2;
constexpr double usualWeight = 1, addedWeight = 1; // a type with twice the weight falls twice as often
constexpr int preferredPieceTypes[] = {BallType::MELON, BallType::TOMATO};
constexpr const char* vegetableNames[] = {"pepper", "watermelon", "pumpkin", "tomato", "aubergine", "melon"};

bool isNeeded(const RequiredItemVO& item) {
    return (BallType::isBaseType(item.primeType) || BallPrimeType::isFromSuperGroup(item.primeType)) &&
           !levelTargets().isQuestElementTypeComplete(item.ballPrimeType->type);
}

// Removes a random type from the list and returns it. The last type is never drawn, unless it is the only type, because
// fraction() is always less than 1.
int takeRandomPieceType(std::vector<int>& types) {
    const auto drawn = types.begin() + int(rt::gameplayRandom().fraction() * double(types.size() - 1));
    const int type = *drawn;
    types.erase(drawn);
    return type;
}

} // namespace

// An easement makes a level easier: when few moves are left, some types of pieces fall more often. Players get an easement if
// they buy lives or moves, or use boosters. If the game has easements, this function is called when the player's newest level
// starts.
void EasementManager::checkStartData(Game& game) {
    game_ = &game;

    // The player's score decides how many types of pieces fall more often: one type up to the first border, two types up to the
    // second border, and three types above.
    lowerScoreThreshold_ = EasementData::borders.at(0);
    upperScoreThreshold_ = EasementData::borders.at(1);

    const bool hasEasement = EasementData::isAlreadyActive; // true if the player got the easement before this level
    if (hasEasement)
        helpWhenFewMovesAreLeft();
    else
        waitForPurchaseOrBoosters(); // the player can still get the easement during this level
}

// Gives the player an easement as soon as they have bought lives, bought moves or used enough boosters. EasementData contains
// only those of these three conditions that count at present.
void EasementManager::waitForPurchaseOrBoosters() {
    if (EasementData::findCondition(EasementData::BOUGHT_LIVES)) on(EasementEvent::BUY_LIFES, this, &EasementManager::onBuyLives);
    if (EasementData::findCondition(EasementData::BOUGHT_MOVES)) on(EasementEvent::BUY_MOVE, this, &EasementManager::onBuyMove);
    if (EasementData::findCondition(EasementData::USED_BOOSTERS)) {
        requiredBoosterUses_ = EasementData::findValue(EasementData::USED_BOOSTERS);
        on(EasementEvent::USE_BOOSTER, this, &EasementManager::onUseBooster);
    }
}

void EasementManager::helpWhenFewMovesAreLeft() {
    on(EasementEvent::CHANGE_GENERATION, this, &EasementManager::getPercent); // sent when few moves are left
}

void EasementManager::onFieldUnlocked(const Game& game) {
    const bool areFewMovesLeft = game.type != Game::ON_TIME && game.movesLeft() <= fewMovesLimit;
    if (areFewMovesLeft) instance().dispatch(EasementEvent::CHANGE_GENERATION, game.score);
}

void EasementManager::onBuyLives() { enableEasement(EasementEvent::BUY_LIFES); }

void EasementManager::onBuyMove(rt::Event& event) {
    if (++movePurchaseCount_ < requiredMovePurchases) return;
    enableEasement(EasementEvent::BUY_MOVE);
    getPercent(event); // helps the player at once, without waiting until few moves are left
}

void EasementManager::onUseBooster(rt::Event& event) {
    if (event.data.integer() >= requiredBoosterUses_) enableEasement(EasementEvent::USE_BOOSTER);
}

// `condition`: the event by which the player has fulfilled a condition for the easement.
void EasementManager::enableEasement(const char* condition) {
    off(condition);
    Connection::enableEasement();
    helpWhenFewMovesAreLeft();
}

EasementManager::Phase EasementManager::phaseForScore(int score) const {
    if (score <= lowerScoreThreshold_) return START;
    return score <= upperScoreThreshold_ ? MIDDLE : FINAL;
}

// Despite its name, this function calculates no percentage. `event.data`: the player's score.
void EasementManager::getPercent(rt::Event& event) {
    off(EasementEvent::CHANGE_GENERATION);                     // once is enough, because the types keep falling more often
    const int typeCount = phaseForScore(event.data.integer()); // one type in the phase START, two in MIDDLE, three in FINAL
    letTypesFallMoreOften(typeCount);
}

// Makes the level easier: lets some types of pieces fall more often, above all types that the player still has to collect.
void EasementManager::letTypesFallMoreOften(int typeCount) {
    for (const int type : chooseFavouredPieceTypes(std::size_t(typeCount))) {
        const auto chance = std::ranges::find(game_->elementsChances, type, &LevelData::PieceChance::pieceCode);
        if (chance == game_->elementsChances.end()) continue; // this type does not fall in this level

        // A type with the weight 2 falls twice as often as a type with the usual weight 1. The weight 2 is enough, so do not
        // raise it again.
        const bool wasAlreadyRaised = chance->weight == usualWeight + addedWeight;
        if (wasAlreadyRaised) continue;
        Log::add("Change generation:", type, BallType::isBaseType(type) ? vegetableNames[type - 1] : "");
        chance->weight += addedWeight;
    }
}

// Chooses up to `count` types of pieces that will fall more often, in order to make the level easier.
std::vector<int> EasementManager::chooseFavouredPieceTypes(std::size_t count) const {
    // First choose types that the player still has to collect.
    std::vector<int> chosen;
    for (const RequiredItemVO& item : levelTargets().requiredItems())
        if (chosen.size() < count && isNeeded(item)) chosen.push_back(item.ballPrimeType->type);

    // If these are not enough, add melons and tomatoes, provided that they fall in this level.
    for (const int type : preferredPieceTypes) {
        const bool fallsInThisLevel = std::ranges::count(game_->elementsChances, type, &LevelData::PieceChance::pieceCode) > 0;
        const bool isChosen = std::ranges::count(chosen, type) > 0;
        if (fallsInThisLevel && !isChosen && chosen.size() < count) chosen.push_back(type);
    }

    // If there are still too few, add random types.
    addRandomPieceTypes(chosen, count);
    return chosen;
}

// Adds random types that fall in this level until the list has `count` entries. The preferred types are already in the list. A
// type that the level's targets need can get a second entry. Then fewer than `count` types will fall more often.
void EasementManager::addRandomPieceTypes(std::vector<int>& chosen, std::size_t count) const {
    std::vector<int> candidates;
    for (const LevelData::PieceChance& chance : game_->elementsChances) {
        const bool isPreferred = std::ranges::count(preferredPieceTypes, chance.pieceCode) > 0;
        if (!isPreferred) candidates.push_back(chance.pieceCode);
    }
    while (chosen.size() < count && !candidates.empty()) chosen.push_back(takeRandomPieceType(candidates));
}

} // namespace hollyfen
