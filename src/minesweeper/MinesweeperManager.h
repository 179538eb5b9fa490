#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

class MinerField;

// Starts the minesweeper mini-game, defines its three difficulties and gives other classes access to the running game. If no game
// is running, `closeGame` and `applyBooster` do nothing.
class MinesweeperManager {
public:
    static constexpr int DIFFICULTY_EASY = 0, DIFFICULTY_MEDIUM = 1, DIFFICULTY_HARD = 2;
    // Number of mines for each difficulty.
    static constexpr int COUNT_DIFFICULTY_EASY = 8, COUNT_DIFFICULTY_MEDIUM = 12, COUNT_DIFFICULTY_HARD = 16;
    // Points for each mine, added when all mines are found. The player never sees these points, because the fixed score of a won
    // game replaces them.
    static constexpr int COST_BOMB_EASY = 100, COST_BOMB_MEDIUM = 125, COST_BOMB_HARD = 150;
    static constexpr int COST_STAR = 10; // points for each star; a cell without a mine brings 1 to 5 stars when it opens
    static constexpr int FIELD_X = 180, FIELD_Y = 75, FIELD_SIZE = 8, DEFAULT_SIZE_CELL = 71;

    // The fixed score of a won game for each difficulty. The game server can change these values.
    static inline int starsDifficultyEasy = 2600, starsDifficultyMedium = 3100, starsDifficultyHard = 3800;
    static inline bool marksMines = false; // true: show a red mark on cells with mines, for testing

    static int getComplexity() { return difficulty_; } // returns the difficulty of the current or last game
    static int getCountBomb(int difficulty);
    static int getCountStars(int difficulty);
    static int getCostBomb();
    static const char* getTitleKey(int difficulty);

    static bool isValidToPlay(); // returns true if there is an internet connection; shows a message if there is none
    static void prepareToGame(); // sets `marksMines` to true if the player's id is the tester's id in the deployment settings
    static void startGame(int difficulty);
    static void closeGame(); // must be called when the player gives up; closes the mini-game's screen

    static bool activeGame() { return field() != nullptr; }
    static MinerField* field();
    static bool engineisLockField();
    static int getStarsCell(rt::Point point);
    static void applyBooster(int booster, rt::Point point = {});
    static rt::Rect fieldBounds(); // returns the bounds of the mine field in the coordinates of `MinesweeperGamePanel`
    static rt::Point gameFieldCenterPoint() { return fieldBounds().centre(); }

private:
    static inline int difficulty_ = DIFFICULTY_EASY;
};

} // namespace hollyfen
