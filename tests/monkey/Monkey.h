#pragma once

#include "monkey/BugDetector.h"
#include "monkey/Environment.h"

#include <fstream>

namespace monkey {

// Starts the game and plays at random until the game ends. The monkey's current `Mood` determines how it plays.
class Monkey {
public:
    struct Task {
        int seed = 1;
        double totalSeconds = 0; // game time for all runs together
        std::string folder;
        bool savesScreenshots = false;
    };

    // `memory` contains everything that the next run needs to know. play() updates `memory`.
    Monkey(Task task, rt::Value memory);
    // Returns when the game has ended or must be killed. If the monkey has found a bug, the member `find` of `memory` describes
    // it.
    void play();

private:
    enum Mood {
        Eager,   // plays to win
        Curious, // tries buttons that it has rarely pressed
        Wild,    // touches and swipes everywhere in quick succession
        Unlucky, // is often interrupted, and the simulated servers often fail
        MoodCount
    };
    struct Action {
        const char* name;
        double weights[MoodCount];
        bool (Monkey::*attempt)(); // returns false if the monkey cannot do this now
    };
    static const Action actions[];

    void playRun();
    void playRandomAction();
    void countOpenedWindows();
    // Writes a line to diary.txt. Must be called before the action, which may crash the game.
    void writeDiary(const std::string& deed);
    void runGame(double seconds);
    void drag(rt::Point from, rt::Point to, int frames);
    rt::Point randomPoint();

    // -- Monkey_deeds.cpp: everything that the monkey can do
    bool answerAlert();
    bool makeMove();
    bool tapCell();
    bool openMineCell();
    bool press();
    bool checkMapReacts();
    bool tapAnywhere();
    bool swipe();
    bool pinch();
    bool holdFinger();
    bool pressBackKey();
    bool pressMenuKey();
    bool idle();
    bool rotateScreen();
    bool spendTimeInBackground();
    bool letDeviceSleep();
    bool loseGraphicsContext();
    bool breakServers();
    bool simulateEvent();
    bool refuseCommands();
    bool changePlayerAnswers();
    bool killGame();
    bool quitGame();

    const Task task_;
    rt::Value memory_;
    rt::Random random_;
    Environment environment_;
    BugDetector bugDetector_;
    std::ofstream diary_;
    std::vector<std::string> windows_;
    Mood mood_ = Eager;
    // Times in seconds since the start of this run, without the time that the game has spent in the background.
    double now_ = 0, moodEndTime_ = 0, repairTime_ = 0;
    bool wasKilled_ = false;
};

} // namespace monkey
