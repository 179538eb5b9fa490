#pragma once

#include "level/LevelState.h"

#include <vector>

namespace hollyfen {

class Game;

// Makes a level easier when the player has spent enough on it: near the end of the level, pieces that are still needed fall more
// often. Listens to the events in EasementEvent.
class EasementManager : public LevelPart {
public:
    enum Phase { START = 1, MIDDLE, FINAL }; // the value is the number of piece types that fall more often

    static EasementManager& instanse() { return ofLevel<EasementManager>(); }
    static void onFieldUnlocked(const Game& game);

    void checkStartData(Game& game); // `game` must outlive the level

private:
    void onBuyLifes();
    void onBuyMove(rt::Event& event);
    void onUseBooster(rt::Event& event);
    void switchOn(const char* condition);
    void getPercent(rt::Event& event);
    std::vector<int> chooseKinds(std::size_t count) const;

    Game* game_ = nullptr;
    int lowerBorder_ = 0, upperBorder_ = 0; // the highest scores of START and MIDDLE
    int boughtMoves_ = 0, boostersNeeded_ = 0;
};

} // namespace hollyfen
