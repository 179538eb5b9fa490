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

// What a player does to the running level, and what they see of it. Time is somebody else's: step it between two moves.
class LevelPlayer {
public:
    struct Move { // the piece goes to the right or down
        int column = 0, row = 0;
        bool down = false;
        bool operator==(const Move&) const = default;
    };

    static bool hasLevel();
    BubbleMain& level() const { return *BubbleMain::getInstance(); }
    BubbleField& field() const { return *level().field(); }
    bool hasEnded() const { return !hasLevel() || level().endCode() >= 0; }
    bool isOpen() const { return !hasEnded() && field().takesPresses(); } // waits for the player
    // Seconds; a field that stays locked longer is a fault. Hero mode plays on by itself until nothing is left.
    static double longestTurn() { return MegaHarvest::isActive() ? 120 : 20; }

    std::vector<Move> moves() const;         // row by row, to the right before down
    std::vector<Move> movesOfLesson() const; // those that the step on the screen allows
    void make(const Move& move) const;       // with a finger: press and swipe
    void tap(int column, int row) const;     // on the screen
    bool pourPotion() const;                 // false when none is ready
    // As an attentive person plays who looks one move ahead and overlooks a move now and then. False when there is no move. A
    // potion that is ready is poured in place of a move, and a lesson is followed.
    bool makeGoodMove() const;
    bool makeRandomMove() const; // the same without aiming
    void skipIntro() const;      // the clock of a timed level that has just opened runs at once

    std::string picture() const;       // eight lines of eight prime codes; 0 no piece, - no cell
    std::string cellPicture() const;   // overlay codes
    std::string groundPicture() const; // ground codes
    std::string status() const;
};

// A level on the stage without the screen around it, opened for play.
class PlayedLevel : public LevelPlayer {
public:
    explicit PlayedLevel(const rt::Value& record);
    ~PlayedLevel();
    PlayedLevel(const PlayedLevel&) = delete;

    std::shared_ptr<BubbleMain> main;
    CounterPanel counters;
};

// In the running game, in place of whatever it shows; returns when the level has opened.
void openOnScreen(drive::Driver& driver, const rt::Value& record);

std::vector<int> levelNumbers();                 // that the build has packed
rt::Value levelRecord(int number);               // as the map hands it to the game screen
rt::Value fixtureLevel(const std::string& name); // of tests/fixtures/levels

} // namespace hollyfen
