#pragma once

#include "data/BallType.h"

#include <span>

namespace hollyfen {

// Tables of all codes in a level record. The game, its panels and the level checker use them.

// A code of `groundMap`.
struct GroundCode {
    int code;
    const char* name; // name of the kind; all its stages share it
    int glass = 0;    // how far the glass is broken, 1 to 4; 0: no glass
    int next = 0;     // the code after a hit on the glass
    int target = 0;   // code of the CellTarget for which cleared glass counts; 0: none

    static const GroundCode* find(int code); // null if the code is unknown, as in all tables here
    static std::span<const GroundCode> all();
};

// A code of `cellMap`.
struct OverlayCode {
    enum Traits : unsigned {
        FILLS_CELL = 1, // the cell cannot hold a piece
        WEARS_AWAY = 2, // matches in neighbouring cells damage the overlay until it is cleared
    };
    int code;
    const char* name;
    unsigned traits = 0;
    int next = 0;   // the code after a hit
    int target = 0; // code of the CellTarget for which the cleared overlay counts; 0: none
    int spawns = 0; // the overlay that this overlay keeps creating; 0: none

    bool is(Traits trait) const { return traits & trait; }
    static const OverlayCode* find(int code);
    static std::span<const OverlayCode> all();
};

// A code of `keyMap`: an entry or exit of the field.
struct KeyCode {
    int code;
    const char* name;

    static const KeyCode* find(int code);
    static std::span<const KeyCode> all();
};

// A level target: objects that the player must clear from cells. Its key in the level file is "c" and this code, for example
// "c51" for glass.
struct CellTarget {
    static constexpr int FLOWER_RED = BallType::FLOWER_RED, FLOWER = BallType::FLOWER, CLOUD = BallType::CLOUD;
    static constexpr int GLASS = 51, SWAMP = 71, WEB = 81;

    int code;
    const char* name;
    const char* icon; // name of the picture in the icon atlas

    static const CellTarget* find(int code);
    static std::span<const CellTarget> all();
};

// A prime code, see BallPrimeType. It is used in `crysMap`, `elementsChances`, the targets and the storages.
struct PieceCode {
    enum Traits : unsigned {
        PLACED = 1,     // may lie on the field at the start
        INGREDIENT = 2, // leaves the field through an exit; a level may supply more of it
        STORAGE = 4,
        LARGE = 8,        // covers two by two cells
        STORED = 16,      // a storage may require the piece
        GAINS = 32,       // may carry extra value while the level has the piece as a target
        MATCHES = 64,     // can be matched with pieces of the same type
        WEARS_AWAY = 128, // damaged by matches next to the piece; if it has no hit points, the first match removes it
        FIRES = 256,      // a bomb or super piece; if its code is a target of the level, each firing counts
    };
    int code;
    const char* name; // name of the kind; also names the picture, unless BallImage has another name
    unsigned traits = 0;
    const char* icon = nullptr; // name of the picture in the icon atlas; null: no level has the piece as a target
    int target = code;          // code of the target for which the piece counts when it is collected
    int type = code, subtype = 0;

    bool is(Traits trait) const { return traits & trait; }
    bool hasCounter() const { return target == code || is(FIRES); }
    static const PieceCode* find(int code);
    static bool is(int code, Traits trait); // false if the code is unknown
    static std::span<const PieceCode> all();
};

} // namespace hollyfen
