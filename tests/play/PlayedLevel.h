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

// Plays the running level as a person would, and reads its state. Does not advance time: step the game between two moves.
class LevelPlayer {
public:
    struct Move { // swaps a piece with the one to its right or below
        int column = 0, row = 0;
        bool down = false;
        bool operator==(const Move&) const = default;
    };

    static bool hasLevel();
    BubbleMain& level() const { return *BubbleMain::getInstance(); }
    BubbleField& field() const { return *level().field(); }
    bool hasEnded() const { return !hasLevel() || level().endCode() >= 0; }
    bool isOpen() const { return !hasEnded() && field().takesPresses(); } // true if the field accepts input
    // Seconds that the field may stay locked; longer is a bug. In hero mode, the level plays on by itself for longer.
    static double longestTurn() { return MegaHarvest::isActive() ? 120 : 20; }

    std::vector<Move> moves() const;         // sorted by row and column; a swap to the right comes before a swap down
    std::vector<Move> movesOfLesson() const; // the moves that the current step of the lesson allows
    void make(const Move& move) const;       // with a finger: press and swipe
    void tap(int column, int row) const;     // touches the cell on the screen
    bool pourPotion() const;                 // false if no potion is ready
    // Plays like an attentive person who looks one move ahead and sometimes overlooks a move. Pours a potion instead if one is
    // ready, and follows lessons. False if there is no move.
    bool makeGoodMove() const;
    bool makeRandomMove() const; // like makeGoodMove(), but with a random move
    void skipIntro() const;      // closes the introduction of a timed level, which starts its clock

    std::string picture() const;       // 8 rows of 8 prime codes; 0: no piece, -: no cell
    std::string cellPicture() const;   // overlay codes
    std::string groundPicture() const; // ground codes
    std::string status() const;
};

// A level on the stage without the rest of the game screen, ready to play.
class PlayedLevel : public LevelPlayer {
public:
    explicit PlayedLevel(const rt::Value& record);
    ~PlayedLevel();
    PlayedLevel(const PlayedLevel&) = delete;

    std::shared_ptr<BubbleMain> main;
    CounterPanel counters;
};

// Opens the level in the running game, in place of the current screen. Returns when the level is ready.
void openOnScreen(drive::Driver& driver, const rt::Value& record);

std::vector<int> levelNumbers();                 // all levels in this build
rt::Value levelRecord(int number);               // the record that the map passes to the game screen
rt::Value fixtureLevel(const std::string& name); // a level from tests/fixtures/levels

} // namespace hollyfen
