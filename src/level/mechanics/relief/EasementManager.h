#pragma once

#include "level/LevelState.h"

#include <vector>

namespace hollyfen {

class Game;

// Helps players who have bought lives or moves, or used boosters. When few moves are left, the pieces that they still need fall
// more often.
class EasementManager : public LevelPart {
public:
    // The player's score determines the phase. In START, one type of piece falls more often than usual. In MIDDLE, there are two
    // such types, and in FINAL three. These numbers are also the values of the phases.
    enum Phase { START = 1, MIDDLE, FINAL };

    static EasementManager& instance() { return levelPart<EasementManager>(); }
    static void onFieldUnlocked(const Game& game);

    void checkStartData(Game& game); // stores a pointer to `game`, so `game` must outlive this object

private:
    void helpWhenFewMovesAreLeft();
    void waitForPurchaseOrBoosters();
    void onBuyLives();
    void onBuyMove(rt::Event& event);
    void onUseBooster(rt::Event& event);
    void enableEasement(const char* condition);
    Phase phaseForScore(int score) const;
    void getPercent(rt::Event& event);
    void letTypesFallMoreOften(int typeCount);
    std::vector<int> chooseFavouredPieceTypes(std::size_t count) const;
    void addRandomPieceTypes(std::vector<int>& chosen, std::size_t count) const;

    Game* game_ = nullptr;
    int lowerScoreThreshold_ = 0, upperScoreThreshold_ = 0;
    int movePurchaseCount_ = 0, requiredBoosterUses_ = 0;
};

} // namespace hollyfen
