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

// The data of a level from the level file. Invalid entries are reported and left out, so that the level can still be played.
struct LevelData {
    static constexpr int MAX_LESSON_STEPS = 4;

    using TileMap = std::vector<std::vector<int>>; // 8 rows, each with 8 codes
    // Tells how often a kind of piece falls into the field. A piece with a higher weight appears more often.
    struct PieceChance {
        int pieceCode; // see PieceInfo
        double weight;
    };
    using Requirements = std::vector<RequiredItemVO>; // the targets of the level, in the order of the level file

    // The following structs describe objects on the field. The member `cell` is the object's cell. `read()` has checked that this
    // cell contains the object.
    struct PieceStorage {
        struct NeededPieces {
            int type, count; // `type` is the type of a vegetable or of the butterfly
        };
        BubblePosition cell; // the upper left cell of the storage
        // The required pieces. Mini basket: one kind. Pizza: one entry for each of the eight sectors. Other storages: up to three
        // kinds.
        std::vector<NeededPieces> needs;
        int potionCount = 0; // for a cauldron; 0 for all other storages
    };
    struct Spider {
        BubblePosition cell;
        bool rotates;      // true if the spider turns each time before it throws webs
        int periodInMoves; // the spider throws webs every `periodInMoves` moves; 0: never
        int direction;     // direction at the start, in degrees clockwise from up; a multiple of 45
    };
    struct Snail {
        BubblePosition cell;
        int hitPoints;
    };
    struct CherryBomb {
        BubblePosition cell;
        int countdown; // number of moves until the cherry bomb explodes
    };
    // Tells how often new ingredients or bugs appear during the level.
    struct PieceSupply {
        int type;
        int periodInMoves;    // one more piece appears every `periodInMoves` moves; 0: no piece appears at fixed intervals
        int minCount;         // if fewer pieces of this type are on the field, the missing pieces appear
        int changedCellCount; // for a flask or a box: number of cells that it changes when it opens
    };

    using ErrorCallback = std::function<void(const std::string& key, const std::string& problem)>;

    static LevelData read(const rt::Value& record, const ErrorCallback& report);
    static TileMap createTileMap(const rt::Value& rows); // `rows` is a list of lists of codes; missing codes become 0

    // Returns the code of the piece that is in a cell when the level starts. 0: the level file does not specify a piece.
    int presetPiece(BubblePosition at) const { return crysMap ? (*crysMap)[at.y][at.x] : 0; }
    const PieceStorage* pieceStorageAt(BubblePosition at) const; // returns the storage whose upper left cell is `at`; null: none
    int requiredCount(int code) const;                           // returns 0 if the pieces with this code are not a target

    int level = 0;    // number of the level
    std::string type; // "move", "time", "boss" or "ingrid" (the player must bring ingredients to the bottom)
    int maxMoves = 0;
    int timeLimit = 0;             // seconds
    std::vector<int> scoreTargets; // the scores that the player needs for one, two and three stars
    std::vector<PieceChance> elementsChances;
    Requirements questRequirements;
    TileMap groundMap, cellMap;
    std::optional<TileMap> keyMap, crysMap;
    // A level can begin with a lesson. These maps contain the cells that each step highlights. Without the first map, there is no
    // lesson.
    std::array<std::optional<TileMap>, MAX_LESSON_STEPS> lessonHighlightMaps;
    std::array<std::optional<std::string>, MAX_LESSON_STEPS> lessonTexts;
    // The names of the objects on the level's panel that each step highlights, such as the button of a booster.
    std::array<std::vector<std::string>, MAX_LESSON_STEPS> helper_elementsGUI;
    // For each step of the lesson: number of the screen corner (1 to 4) in which a cook stands and explains the step. 0: the game
    // chooses the corner.
    std::array<int, MAX_LESSON_STEPS> helper_cat{};
    std::vector<PieceStorage> baskets, pizzas; // `baskets` also contains the cauldrons
    std::vector<Spider> spiders;
    std::vector<Snail> snails;
    std::vector<CherryBomb> cherryBombs;
    std::vector<PieceSupply> ingredientSupplies;
    std::optional<PieceSupply> spawnConfig; // tells how often new bugs appear
    int cherryBombsMax = 0;
    int cherryBombTime = 99; // countdown of the cherry bombs that are not listed in `cherryBombs`
    int throwSnowPeriod = 0;
    double throwSnowBalls = 0;
    int hasSandWorm = 0;
    int hasHardLevelIcon = 0;
};

} // namespace hollyfen
