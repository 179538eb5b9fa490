#pragma once

#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "level/hud/CounterPanel.h"
#include "level/mechanics/MegaHarvest.h"

#include <string>
#include <vector>

namespace drive {
class Driver;
}

namespace hollyfen {

// A simulated player in the running level. These functions do not advance the game's time. Call rt::app().step() after a move
// until isOpen() returns true.
class LevelPlayer {
public:
    struct Move { // swaps the piece at (column, row) with a neighbouring piece
        int column = 0, row = 0;
        bool down = false; // true: the neighbour is below the piece; false: to the right of the piece
        int otherColumn() const { return down ? column : column + 1; }
        int otherRow() const { return down ? row + 1 : row; }
        bool operator==(const Move&) const = default;
    };

    static bool hasLevel();
    BubbleMain& level() const { return *BubbleMain::getInstance(); }
    BubbleField& field() const { return *level().field(); }
    bool hasEnded() const { return !hasLevel() || level().outcome() >= 0; }
    bool isOpen() const { return !hasEnded() && field().acceptsInput(); } // true if the field accepts input
    // Returns how many seconds the field may stay locked. If the field is still locked after this time, the game probably hangs.
    // The bonus round (MegaHarvest) takes longer than a move.
    static double maxTurnSeconds() { return MegaHarvest::isActive() ? 120 : 20; }

    std::vector<Move> possibleMoves() const;        // sorted by row and column
    std::vector<Move> movesAllowedByLesson() const; // returns the moves that the current step of the lesson allows
    void makeMove(const Move& move) const;
    void tap(int column, int row) const; // touches the screen at the centre of this cell
    bool pourPotion() const;             // pours the potion of a full cauldron; returns false if no cauldron can be used
    // Makes the best move, but overlooks some moves, as a person would. If a cauldron is full, pours its potion instead. If a
    // lesson of the tutorial is on the screen, does what the lesson asks for. Returns false if no move is possible.
    bool makeGoodMove() const;
    bool makeRandomMove() const; // like makeGoodMove(), but makes a random move
    void skipIntro() const;      // closes the introduction of a level with a time limit, and starts the countdown

    // The next three functions return 8 lines of 8 codes, one code for each cell of the field.
    std::string pieceCodes() const;    // the codes of the pieces (see PieceInfo); "0": no piece, "-": no cell
    std::string obstacleCodes() const; // the codes of the obstacles (see OverlayInfo)
    std::string groundCodes() const;   // the codes of the grounds (see GroundInfo)
    std::string statusText() const;    // returns the remaining moves or seconds, the score and the targets as text
};

// Starts a level without the rest of the game: there is no map, no main menu and no panel beside the field. The destructor ends
// the level.
class PlayedLevel : public LevelPlayer {
public:
    explicit PlayedLevel(const rt::Value& record);
    ~PlayedLevel();
    PlayedLevel(const PlayedLevel&) = delete;

    std::shared_ptr<BubbleMain> main;
    CounterPanel counters;
};

// Replaces the current screen of the running game by this level. Returns when the level has started.
void openLevelOnScreen(drive::Driver& driver, const rt::Value& record);

std::vector<int> levelNumbers();                 // returns the numbers of all levels in data/levels
rt::Value levelRecord(int number);               // returns the description of a level from data/levels
rt::Value fixtureLevel(const std::string& name); // returns the description of a level from tests/fixtures/levels

} // namespace hollyfen
