#pragma once

#include "play/PlayedLevel.h"

#include <functional>
#include <string>

namespace hollyfen {

// A simulated player who opens levels on the map, plays them and answers all windows, without spending gold. The functions throw
// an exception if they cannot reach their goal.
class SimulatedPlayer {
public:
    explicit SimulatedPlayer(drive::Driver& driver) : driver_(driver) {}

    void winLevel(int level);         // plays the level until it is won, and then returns to the map
    void playUntilResults(int level); // plays the level until it is won, and stops at the window with the results
    void enterLevel(int level);       // opens the level and waits until the field accepts moves
    void returnToMap();               // returns to the map, closes all windows and completes all lessons
    void startQuestsAndTakeRewards(); // begins new quests and takes the rewards of completed quests
    // Continues to play until `arrived` returns true. `what` describes the goal for the error message.
    void playUntil(const std::function<bool()>& arrived, const std::string& what);
    void playUntil(const std::string& window);      // continues to play until the window opens, and leaves the window open
    void waitForWindow(const std::string& window);  // waits until the window opens, without touching the screen
    void completeBoosterLesson(const char* button); // completes the lesson about a booster; `button` is the booster's button
    bool canPress(const std::string& path) const;

    int attemptCount = 0, lifeWaitCount = 0, boosterLessonCount = 0;

private:
    // Returns the class name of the front window. Returns an empty text if no window is open or if the window is still moving.
    static std::string frontWindow();
    void takeNextAction();
    void closeWindowOrStartLevel(const std::string& window);
    void waitForLives();
    void followLesson();
    void makeMove();
    void swipe(const LevelPlayer::Move& move);
    rt::Point centreOfCell(int column, int row) const;
    std::optional<rt::Point> findCell(const std::function<bool(int column, int row)>& wanted) const;

    drive::Driver& driver_;
    LevelPlayer levelPlayer_;
    int goalLevel_ = 0; // number of the level that should be opened or won; 0: none
};

} // namespace hollyfen
