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

// The level that is being played, with the counters and mechanics of this attempt.
class Game : public LevelData {
public:
    static constexpr const char* ON_QUEST = "move";
    static constexpr const char* ON_BOSS = "boss";
    static constexpr const char* ON_TIME = "time";
    static constexpr const char* ON_INGRID = "ingrid"; // the player has to bring ingredients to the bottom
    static constexpr int BOOSTER_ID_FREEZE = 9;        // id of the booster that makes the countdown run at half speed

    // Returns the record of a level, or of level 2 if the level does not exist. To start the level, first store its number as
    // `id` in the record.
    static rt::Value getLevelById(int number);
    static rt::Value getHardcoreLevelById(int) { return {}; } // always empty, because the game has no hardcore levels

    // Extra damage that each collected item does to a boss: 0, 1 or 2. The player chooses it before a boss level.
    static inline int extraDamageToBoss = 0;

    // `start` is a record {level, amulets}: the description of the level, and the boosters that the player has chosen for it.
    // `amulets` can be absent.
    explicit Game(const rt::Value& start);
    ~Game();
    Game(const Game&) = delete;
    Game& operator=(const Game&) = delete;

    rt::Value currentLevelObj; // the record that describes the level
    int empty_row = 0;         // empty rows at the top of the field, minus empty rows at the bottom
    int empty_col = 0;         // empty columns at the left of the field, minus empty columns at the right

    int score = 0; // one point per percent of progress towards the targets, plus the points from the bonus round (MegaHarvest)
    int movesUsed = 0;
    int movesLeft() const { return maxMoves - movesUsed; }
    int timeLeft() const { return timeLeft_; }
    void setTimeLeft(int seconds); // limits `seconds` to `timeLimit`; sends UPDATE_TIME if the time left changes
    void setAdditionalMoves(int count);
    void setAdditionalTime(int seconds); // raises `timeLimit` by `seconds`, then sets the time left to the new limit

    bool hasAmulet(int id) const;
    // Stores the progress towards one target of the level: `target` is the number of items to collect, `count` the number of
    // items already collected.
    void updateElement(int primeType, int target, int count);
    int getLvlCompletePercentForStat() const;
    int getRandomBaseTypeFromEnabled() const; // returns a random plain vegetable of this level; -1: the level has none

    // The next four functions create the mechanics that the level needs. They must be called after the field has been created.
    void initSandWorm();
    void initSnowballMachine();
    void initSpiderManager();
    void initSnailsManager();
    IngredientsManager* getIngredientsManager() const { return ingredientsManager_.get(); }
    SpawnBugManager* getSpawnManager() const { return bugSpawner_.get(); }
    SandWorm* getSandWorm() const { return sandWorm_.get(); }
    SnowballMachine* getSnowballMachine() const { return snowballMachine_.get(); }
    SpiderManager* getSpidersManager() const { return spiderManager_.get(); }
    SnailManager* getSnailsManager() const { return snailManager_.get(); }
    bool hasIngredientGeneration() const { return !ingredientSupplies.empty(); }
    bool hasSnails() const { return !snails.empty(); }
    void killSandWorm();

private:
    struct TargetProgress {
        int primeType, requiredCount, collectedCount;
    };

    rt::Value amulets_;
    std::vector<int> enabledVegetableTypes_;
    std::vector<TargetProgress> targets_;
    int timeLeft_ = 0;
    std::shared_ptr<IngredientsManager> ingredientsManager_;
    std::shared_ptr<SpawnBugManager> bugSpawner_;
    std::shared_ptr<SandWorm> sandWorm_;
    std::shared_ptr<SnowballMachine> snowballMachine_;
    std::shared_ptr<SpiderManager> spiderManager_;
    std::shared_ptr<SnailManager> snailManager_;
};

} // namespace hollyfen
