#pragma once

#include "data/Value.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

class IngredientsManager;
class RequiredItemVO;
class SandWorm;
class SnailManager;
class SnowballMachine;
class SpawnBugManager;
class SpiderManager;

// Everything one level is made of, with the counters of the level being played. The level controller makes one for each start.
// Broken entries of a level record are logged with level and key and left out, so a bad record never stops a level.
class Game {
public:
    static constexpr const char* ON_QUEST = "move";
    static constexpr const char* ON_BOSS = "boss";
    static constexpr const char* ON_TIME = "time";
    static constexpr const char* ON_INGRID = "ingrid"; // bring ingredients to the bottom
    static constexpr int BOOSTER_ID_FREEZE = 9;        // the level amulet that slows the clock
    static constexpr int TUTORIAL_STEPS = 4;

    using TileMap = std::vector<std::vector<int>>; // 8 rows of 8 codes
    struct Chance {
        int code; // piece code
        double weight;
    };
    using Requirements = std::vector<std::pair<std::string, int>>; // target key to count, in the order of the level file

    // The record of a level, with its number under `id`. An unknown number gets a copy of level 2.
    static rt::Value getLevelById(int number);
    static rt::Value getHardcoreLevelById(int) { return {}; } // no hardcore level exists
    static TileMap createTileMap(const rt::Value& rows);

    static inline int extraDamageToBoss = 0; // bought for the next boss level: 0, 1 or 2

    // `start` is {level: a level record, amulets: record or absent}, as the game screen receives it.
    explicit Game(const rt::Value& start);
    ~Game();
    Game(const Game&) = delete;
    Game& operator=(const Game&) = delete;

    rt::Value currentLevelObj; // the level record itself
    int level = 0;
    std::string type;
    bool hardcore = false;
    std::vector<int> scoreTargets; // three, ascending
    std::vector<Chance> elementsChances;
    Requirements questRequirements;
    TileMap groundMap, cellMap;
    std::optional<TileMap> keyMap, crysMap;
    std::array<std::optional<TileMap>, TUTORIAL_STEPS> suggestCord_step; // a level without the first has no tutorial
    std::array<std::optional<std::string>, TUTORIAL_STEPS> helper_step_text;
    rt::Value helper_elementsGUI, helper_cat;
    rt::Value baskets, pizza; // keyed by column, then row
    rt::Value cherryBombs;    // keyed by row, then column
    int cherryBombsMax = 0, cherryBombTime = 99;
    int throwSnowPeriod = 0;
    double throwSnowBalls = 0;
    int hasSandWorm = 0;
    int tobrel = 0;
    int empty_row = 0, empty_col = 0; // empty lines before the field less those behind it

    static inline int score = 0; // of the running level
    int moves = 0, maxMoves = 0, timeLimit = 0;
    int movesLeft() const { return maxMoves - moves; }
    int timeLeft() const { return timeLeft_; }
    void setTimeLeft(int seconds); // at most `timeLimit`; announces a change
    void setAdditionalMoves(int count);
    void setAdditionalTime(int seconds); // and refills the clock

    bool hasAmulet(int id) const;
    void updateElement(const RequiredItemVO& item); // the last reported progress of a target
    void updateElement(int primeType, int target, int count);
    int getLvlCompletePercentForStat() const;
    int getRandomBaseTypeFromEnabled() const; // -1 when no plain vegetable is enabled

    // These look at the field, so they run once it exists.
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
    bool hasIngredientGeneration() const { return ingredients_.exists(); }
    bool hasSnails() const { return snails_.exists(); }
    void killSandWorm();

private:
    struct Progress {
        int idElement, target, count;
    };

    rt::Value amulets_, ingredients_, spawnConfig_, spiders_, snails_;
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
