#pragma once

#include "runtime/data/Value.h"

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

// A level as the level file describes it. Broken entries are reported and left out, so a bad record never stops a level.
struct LevelData {
    static constexpr int TUTORIAL_STEPS = 4;

    using TileMap = std::vector<std::vector<int>>; // 8 rows of 8 codes
    struct Chance {
        int code; // piece code
        double weight;
    };
    using Requirements = std::vector<std::pair<std::string, int>>; // target key to count, in the order of the file
    using Report = std::function<void(const std::string& key, const std::string& problem)>;

    static LevelData read(const rt::Value& record, const Report& report);
    static TileMap createTileMap(const rt::Value& rows); // zeros where there is nothing

    int level = 0; // the record's `id`
    std::string type;
    int maxMoves = 0;              // `moveLimit`
    int timeLimit = 0;             // seconds
    std::vector<int> scoreTargets; // three, ascending
    std::vector<Chance> elementsChances;
    Requirements questRequirements;
    TileMap groundMap, cellMap;
    std::optional<TileMap> keyMap, crysMap;
    std::array<std::optional<TileMap>, TUTORIAL_STEPS> suggestCord_step; // a level without the first has no tutorial
    std::array<std::optional<std::string>, TUTORIAL_STEPS> helper_step_text;
    rt::Value helper_elementsGUI, helper_cat; // by step number
    rt::Value baskets, pizza;                 // by column, then row
    rt::Value spiders, snails, cherryBombs;   // by row, then column
    rt::Value ingredients, spawnConfig;       // by piece code
    int cherryBombsMax = 0, cherryBombTime = 99;
    int throwSnowPeriod = 0;
    double throwSnowBalls = 0;
    int hasSandWorm = 0;
    int tobrel = 0;
};

} // namespace hollyfen
