#pragma once

#include "data/LevelData.h"

#include <memory>

namespace hollyfen {

class IngredientsManager;
class SandWorm;
class SnailManager;
class SnowballMachine;
class SpawnBugManager;
class SpiderManager;

// The level being played: its description, the counters of this attempt and the mechanics it needs. The level controller makes
// one for each start.
class Game : public LevelData {
public:
    static constexpr const char* ON_QUEST = "move";
    static constexpr const char* ON_BOSS = "boss";
    static constexpr const char* ON_TIME = "time";
    static constexpr const char* ON_INGRID = "ingrid"; // bring ingredients to the bottom
    static constexpr int BOOSTER_ID_FREEZE = 9;        // the level amulet that slows the clock

    // The record of a level; whoever starts it writes its number under `id`. An unknown number gets a copy of level 2.
    static rt::Value getLevelById(int number);
    static rt::Value getHardcoreLevelById(int) { return {}; } // there is none

    static inline int extraDamageToBoss = 0; // bought for the next boss level: 0, 1 or 2

    // `start` is {level: a level record, amulets: record or absent}, as the game screen receives it.
    explicit Game(const rt::Value& start);
    ~Game();
    Game(const Game&) = delete;
    Game& operator=(const Game&) = delete;

    rt::Value currentLevelObj;        // the level record itself
    int empty_row = 0, empty_col = 0; // empty lines before the field less those behind it

    int score = 0; // percent of the targets, and what hero mode adds
    int moves = 0;
    int movesLeft() const { return maxMoves - moves; }
    int timeLeft() const { return timeLeft_; }
    void setTimeLeft(int seconds); // at most `timeLimit`; announces a change
    void setAdditionalMoves(int count);
    void setAdditionalTime(int seconds); // and refills the clock

    bool hasAmulet(int id) const;
    void updateElement(int primeType, int target, int count); // the last reported progress of a target
    int getLvlCompletePercentForStat() const;
    int getRandomBaseTypeFromEnabled() const; // -1 when no plain vegetable is enabled

    // These look at the field, so they run once it exists. What they make ends with the level, though this record outlives it.
    void initSandWorm();
    void initSnowballMachine();
    void initSpiderManager();
    void initSnailsManager();
    IngredientsManager* getIngredientsManager() const { return ingredientsManager_.get(); }
    SpawnBugManager* getSpawnManager() const { return spawnManager_.get(); }
    SandWorm* getSandWorm() const { return sandWorm_.get(); }
    SnowballMachine* getSnowballMachine() const { return snowballMachine_.get(); }
    SpiderManager* getSpidersManager() const { return spiderManager_.get(); }
    SnailManager* getSnailsManager() const { return snailManager_.get(); }
    bool hasIngredientGeneration() const { return !ingredients.empty(); }
    bool hasSnails() const { return !snails.empty(); }
    void killSandWorm();

private:
    struct Progress {
        int idElement, target, count;
    };

    rt::Value amulets_;
    std::vector<int> enabledBaseTypes_;
    std::vector<Progress> targets_;
    int timeLeft_ = 0;
    std::shared_ptr<IngredientsManager> ingredientsManager_;
    std::shared_ptr<SpawnBugManager> spawnManager_;
    std::shared_ptr<SandWorm> sandWorm_;
    std::shared_ptr<SnowballMachine> snowballMachine_;
    std::shared_ptr<SpiderManager> spiderManager_;
    std::shared_ptr<SnailManager> snailManager_;
};

} // namespace hollyfen
