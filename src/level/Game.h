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

// The level that is being played: its description, the counters of this attempt and the mechanics that the level needs.
// BubbleMain creates a new `Game` for each attempt.
class Game : public LevelData {
public:
    static constexpr const char* ON_QUEST = "move";
    static constexpr const char* ON_BOSS = "boss";
    static constexpr const char* ON_TIME = "time";
    static constexpr const char* ON_INGRID = "ingrid"; // the player has to bring ingredients to the bottom
    static constexpr int BOOSTER_ID_FREEZE = 9;        // the level amulet that slows the clock

    // Returns the record of a level. The record does not contain the level's number: whoever starts the level adds it as `id`.
    // For an unknown number, a copy of level 2 is returned.
    static rt::Value getLevelById(int number);
    static rt::Value getHardcoreLevelById(int) { return {}; } // there are no hardcore levels

    static inline int extraDamageToBoss = 0; // extra damage bought for the next boss level: 0, 1 or 2

    // `start` is {level: a level record, amulets: record or absent}, as the game screen receives it.
    explicit Game(const rt::Value& start);
    ~Game();
    Game(const Game&) = delete;
    Game& operator=(const Game&) = delete;

    rt::Value currentLevelObj; // the level record itself
    // Empty rows above the field minus empty rows below it; empty columns to the left minus those to the right.
    int empty_row = 0, empty_col = 0;

    int score = 0; // percentage of the targets that is reached, plus the points from hero mode
    int moves = 0;
    int movesLeft() const { return maxMoves - moves; }
    int timeLeft() const { return timeLeft_; }
    void setTimeLeft(int seconds); // limited to `timeLimit`; sends UPDATE_TIME if the value changes
    void setAdditionalMoves(int count);
    void setAdditionalTime(int seconds); // raises `timeLimit` and sets the time left to it

    bool hasAmulet(int id) const;
    void updateElement(int primeType, int target, int count); // stores the progress of a target
    int getLvlCompletePercentForStat() const;
    int getRandomBaseTypeFromEnabled() const; // -1 when no plain vegetable is enabled

    // These functions create the mechanics of the level. They must be called after the field has been created. The mechanics end
    // with the level, although this object lives longer.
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
