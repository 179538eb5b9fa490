#pragma once

#include "data/BallType.h"

#include <span>

namespace hollyfen {

// This file declares tables of all codes that the maps and targets of a level can contain.

// Describes a code that a level's `groundMap` can contain. The code stands for the ground of a cell.
struct GroundInfo {
    int code;
    const char* name;        // name of the ground; all four stages of breaking glass have the same name
    int glassStage = 0;      // stage of the breaking glass, from 1 to 4; 0: no glass
    int nextStageCode = 0;   // the cell's new code after a match on the glass
    int levelTargetCode = 0; // breaking the glass counts towards the target with this code (see ObstacleToRemove); 0: no target

    static const GroundInfo* find(int code); // returns null if the code is unknown
    static std::span<const GroundInfo> all();
};

// Describes a code that a level's `cellMap` can contain. The code stands for an overlay on a cell, such as a flower or a cloud.
struct OverlayInfo {
    enum Traits : unsigned {
        FILLS_CELL = 1, // the cell cannot contain a piece
        BREAKABLE = 2,  // matches in neighbouring cells damage the overlay until it disappears
    };
    int code;
    const char* name;
    unsigned traits = 0;
    int nextStageCode = 0;   // code of the overlay's next stage, for example after a match; 0: the overlay disappears
    int levelTargetCode = 0; // removing the overlay counts towards the target with this code (see ObstacleToRemove); 0: no target
    int overlayToCreate = 0; // code of the overlay that this overlay creates in other cells; 0: none

    bool hasTrait(Traits trait) const { return traits & trait; }
    static const OverlayInfo* find(int code);
    static std::span<const OverlayInfo> all();
};

// A code in a level's `keyMap`. Marks a cell through which pieces enter or leave the field.
struct EntranceOrExitInfo {
    int code;
    const char* name;

    static const EntranceOrExitInfo* find(int code);
    static std::span<const EntranceOrExitInfo> all();
};

// A target of a level: the player must remove glass, or obstacles such as clouds. In the level file, the key of this target
// begins with "c", for example "c51".
struct ObstacleToRemove {
    static constexpr int FLOWER_RED = BallType::FLOWER_RED, FLOWER = BallType::FLOWER, CLOUD = BallType::CLOUD;
    static constexpr int GLASS = 51, SWAMP = 71, WEB = 81;

    int code;
    const char* name;
    const char* iconName; // name of the picture in the icon atlas

    static const ObstacleToRemove* find(int code);
    static std::span<const ObstacleToRemove> all();
};

// The code of a piece in the level file, also called "prime" code (see BallPrimeType).
struct PieceInfo {
    enum Traits : unsigned {
        PLACEABLE_AT_START = 1, // the piece can be on the field when the level starts
        INGREDIENT = 2,        // the player must bring the piece to an exit; during the level, new pieces of this kind can appear
        COLLECTS_PIECES = 4,   // the piece collects vegetables that are matched beside it
        COVERS_FOUR_CELLS = 8, // the piece covers two by two cells
        FITS_IN_BASKET = 16,   // a basket, cauldron or pizza can collect the piece
        // If the piece is a target of the level, it can get an extra value and then counts as several pieces.
        CAN_COUNT_MULTIPLE_TIMES = 32,
        MATCHABLE = 64,       // the piece can be matched with pieces of the same type
        HAS_HIT_POINTS = 128, // each match beside the piece takes one of its hit points; without hit points, the piece disappears
        // The piece is an L bomb, T bomb or super vegetable. As a target, it is counted when it explodes.
        EXPLODES_WHEN_MATCHED = 256,
    };
    int code;
    const char* name; // also the name of the piece's picture, unless BallImage contains a different name
    unsigned traits = 0;
    const char* iconName = nullptr; // name of the picture in the icon atlas; null: the piece cannot be a target of a level
    int levelTargetCode = code;     // code of the level target that counts the piece when it is collected
    int type = code, subtype = 0;

    bool hasTrait(Traits trait) const { return traits & trait; }
    bool isCountedAsTarget() const { return levelTargetCode == code || hasTrait(EXPLODES_WHEN_MATCHED); }
    static const PieceInfo* find(int code);
    static bool hasTrait(int code, Traits trait); // returns false if the code is unknown
    static std::span<const PieceInfo> all();
};

} // namespace hollyfen
