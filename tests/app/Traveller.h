#pragma once

#include "play/PlayedLevel.h"

#include <functional>
#include <string>

namespace hollyfen {

// Plays level after level through the map and its windows, using only touches. Follows the lessons, spends no gold and uses
// boosters only in their lessons. Without lives, puts the game into the background until they refill. Throws if it gets stuck.
class Traveller {
public:
    explicit Traveller(drive::Driver& driver) : driver_(driver) {}

    void win(int level);          // repeats the level until it is won, then returns to the map
    void reachResults(int level); // like win(), but stops at the results window
    void enter(int level);        // opens the level and waits until it accepts moves
    void comeToRest();            // returns to the map and ends all windows and lessons
    void tendQuests();            // begins new quests and takes the rewards of completed quests
    // Keeps playing and answers all windows until `arrived` returns true or `window` opens. That window stays open.
    void goOnUntil(const std::function<bool()>& arrived, const std::string& what);
    void goOnUntil(const std::string& window);
    void waitFor(const std::string& window); // waits without touching anything
    void useBooster(const char* button);     // follows the booster's lesson
    bool reaches(const std::string& path) const;

    int tries = 0, waitsForLives = 0, boosterLessons = 0;

private:
    static std::string frontWindow(); // its class name; empty if there is none or it still moves
    void act();
    void answer(const std::string& window);
    void waitForLives();
    void followLesson();
    void move();
    void swipe(const LevelPlayer::Move& move);
    rt::Point middleOf(int column, int row) const;
    std::optional<rt::Point> findCell(const std::function<bool(int column, int row)>& wanted) const;

    drive::Driver& driver_;
    LevelPlayer playing_;
    int goal_ = 0; // the level to win or to enter; 0: none
};

} // namespace hollyfen
