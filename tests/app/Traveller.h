#pragma once

#include "play/PlayedLevel.h"

#include <functional>
#include <string>

namespace hollyfen {

// Goes from level to level through the map and its windows, by touches alone. He does what the cook tells him, spends no gold,
// uses a booster only in its lesson, and puts the device away when he has no life. Where he gets no further he throws.
class Traveller {
public:
    explicit Traveller(drive::Driver& driver) : driver_(driver) {}

    void win(int level);          // from the map, in as many tries as it takes, and back to it
    void reachResults(int level); // the same, as far as the window of his win
    void enter(int level);        // until the field waits for him
    void comeToRest();            // on the map, with every window and lesson behind him
    void tendQuests();            // begins the new ones and takes the rewards of those that are done
    // Plays on and answers the windows. A window that is waited for is left to the caller.
    void goOnUntil(const std::function<bool()>& arrived, const std::string& what);
    void goOnUntil(const std::string& window);
    void waitFor(const std::string& window); // without a touch
    void useBooster(const char* button);     // as its lesson shows
    bool reaches(const std::string& path) const;

    int tries = 0, waitsForLives = 0, boosterLessons = 0;

private:
    static std::string frontWindow(); // its class, once it has come to rest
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
    int goal_ = 0; // the level that he has yet to win
};

} // namespace hollyfen
