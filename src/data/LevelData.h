#pragma once

#include "data/BubblePosition.h"
#include "data/RequiredItemVO.h"
#include "runtime/data/Value.h"

#include <array>
#include <functional>
#include <optional>
#include <string>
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
    using Requirements = std::vector<RequiredItemVO>; // in the order of the file, as all lists here

    // What stands at `at` has been looked for in the maps: it is there.
    struct Storage {
        struct Need {
            int type, count; // a vegetable, or the butterfly
        };
        BubblePosition at;       // its top left cell
        std::vector<Need> needs; // up to three kinds, one for a mini basket; of a pizza its eight sectors
        int charges = 0;         // the potions of a cauldron
    };
    struct Spider {
        BubblePosition at;
        bool rotates;  // before each throw
        int period;    // moves from throw to throw; 0 = never
        int direction; // degrees clockwise from up, in steps of 45
    };
    struct Snail {
        BubblePosition at;
        int hitPoints;
    };
    struct CherryBomb {
        BubblePosition at;
        int countdown; // moves
    };
    struct Supply { // of ingredients or bugs
        int type;
        int period; // moves for each further one; 0 = none
        int min;    // on the field
        int cargo;  // cells that a flask or box affects
    };

    using Report = std::function<void(const std::string& key, const std::string& problem)>;

    static LevelData read(const rt::Value& record, const Report& report);
    static TileMap createTileMap(const rt::Value& rows); // zeros where there is nothing

    int preset(BubblePosition at) const { return crysMap ? (*crysMap)[at.y][at.x] : 0; } // the piece that starts there, or 0
    const Storage* storageAt(BubblePosition at) const;                                   // none when it is not described
    int required(int code) const;                                                        // of a piece; 0 when it is no target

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
    std::array<std::vector<std::string>, TUTORIAL_STEPS> helper_elementsGUI; // the parts of the panel that a step shows
    std::array<int, TUTORIAL_STEPS> helper_cat{};                            // the cook's corner, 1 to 4; 0 leaves it to her
    std::vector<Storage> baskets, pizza;                                     // cauldrons are among the baskets
    std::vector<Spider> spiders;
    std::vector<Snail> snails;
    std::vector<CherryBomb> cherryBombs; // the others start with `cherryBombTime`
    std::vector<Supply> ingredients;
    std::optional<Supply> spawnConfig; // of bugs
    int cherryBombsMax = 0, cherryBombTime = 99;
    int throwSnowPeriod = 0;
    double throwSnowBalls = 0;
    int hasSandWorm = 0;
    int tobrel = 0;
};

} // namespace hollyfen
