#pragma once

#include "data/BallType.h"

#include <span>

namespace hollyfen {

// What each code of a level record is. The game, its panels and the level checker all ask here.

// A code of `groundMap`.
struct GroundCode {
    int code;
    const char* name; // of its kind, here and below: stages share it
    int glass = 0;    // the stage of breaking, 1 to 4; 0 is no glass
    int next = 0;     // what a hit on glass leaves
    int target = 0;   // the cell target under which it counts when it has gone

    static const GroundCode* find(int code); // none for an unknown one, here and below
    static std::span<const GroundCode> all();
};

// A code of `cellMap`.
struct OverlayCode {
    enum Traits : unsigned {
        FILLS_CELL = 1, // no piece lies under it
        WEARS_AWAY = 2, // matches beside it clear it in the end
    };
    int code;
    const char* name;
    unsigned traits = 0;
    int next = 0;   // what a hit leaves
    int target = 0; // the cell target under which it counts when it has gone
    int spawns = 0; // the overlay that it makes without end

    bool is(Traits trait) const { return traits & trait; }
    static const OverlayCode* find(int code);
    static std::span<const OverlayCode> all();
};

// A code of `keyMap`, where 0 is no key.
struct KeyCode {
    int code;
    const char* name;

    static const KeyCode* find(int code);
    static std::span<const KeyCode> all();
};

// What follows the "c" of a target's key.
struct CellTarget {
    static constexpr int FLOWER_RED = BallType::FLOWER_RED, FLOWER = BallType::FLOWER, CLOUD = BallType::CLOUD;
    static constexpr int GLASS = 51, SWAMP = 71, WEB = 81;

    int code;
    const char* name;
    const char* icon; // in the atlas of icons

    static const CellTarget* find(int code);
    static std::span<const CellTarget> all();
};

// A prime code: of `crysMap`, the chances, the targets and the storages.
struct PieceCode {
    enum Traits : unsigned {
        PLACED = 1,     // may lie on the field at the start
        INGREDIENT = 2, // falls out of the field; a level may supply it
        STORAGE = 4,
        LARGE = 8,        // two by two cells
        STORED = 16,      // a storage may ask for it
        GAINS = 32,       // may carry extra value while it is a target
        MATCHES = 64,     // goes in a line with others of its type
        WEARS_AWAY = 128, // goes with matches beside it, with the first if it has no hit points of its own
        FIRES = 256,      // a bomb or super piece; counts under its own code when it fires
    };
    int code;
    const char* name; // of its kind, and of its picture if BallImage knows no other
    unsigned traits = 0;
    const char* icon = nullptr; // in the atlas of icons; a level asks only for what has one
    int target = code;          // the piece target under which it counts when it is collected
    int type = code, subtype = 0;

    bool is(Traits trait) const { return traits & trait; }
    bool hasCounter() const { return target == code || is(FIRES); }
    static const PieceCode* find(int code);
    static bool is(int code, Traits trait); // false for an unknown one
    static std::span<const PieceCode> all();
};

} // namespace hollyfen
