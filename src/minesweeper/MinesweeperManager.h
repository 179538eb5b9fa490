#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

class MinerField;

// The door to the mini-game's screen, and its three difficulties. What acts on a game does nothing while there is none.
class MinesweeperManager {
public:
    static constexpr int DIFFICULTY_EASY = 0, DIFFICULTY_MEDIUM = 1, DIFFICULTY_HARD = 2;
    static constexpr int COUNT_DIFFICULTY_EASY = 8, COUNT_DIFFICULTY_MEDIUM = 12, COUNT_DIFFICULTY_HARD = 16; // mines
    static constexpr int COST_BOMB_EASY = 100, COST_BOMB_MEDIUM = 125, COST_BOMB_HARD = 150; // for each, once all are found
    static constexpr int COST_STAR = 10;
    static constexpr int FIELD_X = 180, FIELD_Y = 75, FIELD_SIZE = 8, DEFAULT_SIZE_CELL = 71;

    // Of a won game; the server may name others.
    static inline int starsDifficultyEasy = 2600, starsDifficultyMedium = 3100, starsDifficultyHard = 3800;
    static inline bool debug = false; // the mines are marked

    static int getComplexity() { return complexity_; } // of the last game that was started
    static int getCountBomb(int difficulty);
    static int getCountStars(int difficulty);
    static int getCostBomb();
    static const char* getTitleKey(int difficulty);

    static bool isValidToPlay(); // there is a network; else a toast says so
    static void prepareToGame(); // the server has accepted a start
    static void startGame(int difficulty);
    static void closeGame(); // the player gives up

    static bool activeGame() { return engine() != nullptr; }
    static MinerField* engine();
    static bool engineisLockField();
    static int getStarsCell(rt::Point point);
    static void applyBooster(int booster, rt::Point point = {});
    static rt::Rect fieldBounds(); // in the panel's units
    static rt::Point gameFieldCenterPoint() { return fieldBounds().centre(); }

private:
    static inline int complexity_ = DIFFICULTY_EASY;
};

} // namespace hollyfen
