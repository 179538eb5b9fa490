#pragma once

#include "monkey/Habitat.h"
#include "monkey/Watch.h"

#include <fstream>

namespace monkey {

// Plays one run of the game at random. Its mood changes from time to time: Eager plays to win, Curious tries the buttons that
// it has pressed least, Wild does everything at once, and Unlucky plays in a hurry while the device and the world fail.
class Monkey {
public:
    struct Task {
        int seed = 1;
        double seconds = 0; // of all runs together
        std::string folder;
        bool shots = false;
    };

    Monkey(Task task, rt::Value memory);
    void play(); // returns when the game has ended or is to be killed; a bug that was found is then in `memory`

private:
    enum Mood { Eager, Curious, Wild, Unlucky, Moods };
    struct Deed {
        const char* name;
        double weights[Moods];
        bool (Monkey::*attempt)(); // false if the deed is not possible now
    };
    static const Deed deeds[];

    void live();
    void doSomething();
    void noteWindows();
    void tell(const std::string& deed); // writes to the diary; must be called before the deed, because the game may crash
    void pass(double seconds);
    void drag(rt::Point from, rt::Point to, int frames);
    rt::Point anywhere();

    // -- Monkey_deeds.cpp
    bool answerAlert();
    bool move();
    bool tapCell();
    bool openMineCell();
    bool press();
    bool probeMap();
    bool tapAnywhere();
    bool swipe();
    bool pinch();
    bool holdOn();
    bool backKey();
    bool menuKey();
    bool idle();
    bool turnScreen();
    bool stayAway();
    bool sleep();
    bool loseContext();
    bool spoilWorld();
    bool bringNews();
    bool refuse();
    bool changeMinds();
    bool kill();
    bool quit();

    const Task task_;
    rt::Value memory_;
    rt::Random chance_;
    Habitat habitat_;
    Watch watch_;
    std::ofstream diary_;
    std::vector<std::string> windows_;
    Mood mood_ = Eager;
    double now_ = 0, moodEnds_ = 0, worldMends_ = 0; // seconds of this run in the foreground
    bool killed_ = false;
};

} // namespace monkey
