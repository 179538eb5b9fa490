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

// A level as the level file describes it. Invalid entries are reported and left out, so that the level can still be played.
struct LevelData {
    static constexpr int TUTORIAL_STEPS = 4;

    using TileMap = std::vector<std::vector<int>>; // 8 rows of 8 codes
    struct Chance {
        int code; // piece code
        double weight;
    };
    using Requirements = std::vector<RequiredItemVO>; // in the order of the level file, like all lists here

    // The structs with a cell `at` describe an object in this cell. `read` has checked that the level's maps contain the object.
    struct Storage {
        struct Need {
            int type, count; // type: a vegetable or the butterfly
        };
        BubblePosition at;       // the storage's top left cell
        std::vector<Need> needs; // up to three kinds; one for a mini basket, eight (the sectors) for a pizza
        int charges = 0;         // how many potions a cauldron brews
    };
    struct Spider {
        BubblePosition at;
        bool rotates;  // turns before it throws a web
        int period;    // moves between two throws; 0: never throws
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
    struct Supply { // how ingredients or bugs are supplied
        int type;
        int period; // one more piece every `period` moves; 0: none
        int min;    // minimum number of pieces on the field
        int cargo;  // number of cells that a flask or box affects
    };

    using Report = std::function<void(const std::string& key, const std::string& problem)>;

    static LevelData read(const rt::Value& record, const Report& report);
    static TileMap createTileMap(const rt::Value& rows); // missing codes become 0

    int preset(BubblePosition at) const { return crysMap ? (*crysMap)[at.y][at.x] : 0; } // the piece at the start, or 0
    const Storage* storageAt(BubblePosition at) const;                                   // null if the level describes none there
    int required(int code) const;                                                        // required number of the piece, or 0

    int level = 0; // the record's `id`
    std::string type;
    int maxMoves = 0;              // `moveLimit`
    int timeLimit = 0;             // seconds
    std::vector<int> scoreTargets; // three, ascending
    std::vector<Chance> elementsChances;
    Requirements questRequirements;
    TileMap groundMap, cellMap;
    std::optional<TileMap> keyMap, crysMap;
    std::array<std::optional<TileMap>, TUTORIAL_STEPS> suggestCord_step; // a level without the first map has no tutorial
    std::array<std::optional<std::string>, TUTORIAL_STEPS> helper_step_text;
    std::array<std::vector<std::string>, TUTORIAL_STEPS> helper_elementsGUI; // panel parts and boosters to highlight
    std::array<int, TUTORIAL_STEPS> helper_cat{};                            // the cook's corner, 1 to 4; 0: chosen automatically
    std::vector<Storage> baskets, pizza;                                     // `baskets` also contains the cauldrons
    std::vector<Spider> spiders;
    std::vector<Snail> snails;
    std::vector<CherryBomb> cherryBombs; // all other cherry bombs start with `cherryBombTime`
    std::vector<Supply> ingredients;
    std::optional<Supply> spawnConfig; // how bugs are supplied
    int cherryBombsMax = 0, cherryBombTime = 99;
    int throwSnowPeriod = 0;
    double throwSnowBalls = 0;
    int hasSandWorm = 0;
    int tobrel = 0;
};

} // namespace hollyfen
