#pragma once

#include "level/LevelState.h"

#include <vector>

namespace hollyfen {

class Game;

// Once a player has spent enough on a level, what it still asks for falls more often near its end. It hears the events of
// EasementEvent.
class EasementManager : public LevelPart {
public:
    enum Phase { START = 1, MIDDLE, FINAL }; // how many kinds are favoured

    static EasementManager& instanse() { return ofLevel<EasementManager>(); }
    static void onFieldUnlocked(const Game& game);

    void checkStartData(Game& game); // which outlives the level

private:
    void onBuyLifes();
    void onBuyMove(rt::Event& event);
    void onUseBooster(rt::Event& event);
    void switchOn(const char* condition);
    void getPercent(rt::Event& event);
    std::vector<int> chooseKinds(std::size_t count) const;

    Game* game_ = nullptr;
    int lowerBorder_ = 0, upperBorder_ = 0; // the highest scores of the first two phases
    int boughtMoves_ = 0, boostersNeeded_ = 0;
};

} // namespace hollyfen
