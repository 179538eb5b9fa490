#pragma once

#include <vector>

namespace hollyfen {

// The subtypes of the pieces. For example, a tomato can be a plain tomato, an L bomb or a cherry bomb. The class BaseBall
// inherits these constants.
struct BallSubtype {
    static constexpr int DEFAULT = 0;
    // These two codes mean an explosion along a row or a column. No piece has one of them as its subtype.
    static constexpr int STRIPE_HORIZONTAL = 1, STRIPE_VERTICAL = 2;
    static constexpr int SUPERBOMB = 4; // a super vegetable of any kind
    static constexpr int SUPERBOMB_PUMPKIN = 15, SUPERBOMB_MELON = 16, SUPERBOMB_WATERMELON = 17, SUPERBOMB_TOMATO = 18,
                         SUPERBOMB_PEPPER = 19, SUPERBOMB_AUBERGINE = 20;
    static constexpr int L_BOMB = 24, T_BOMB = 25;
    static constexpr int TIMER_BOMB_WATERMELON = 26; // a super watermelon after the first of its two explosions
    static constexpr int CHERRY_BOMB = 27, BUG_BALL = 28;
    // The three stages of a worm: worm, chrysalis and butterfly. The type and the subtype of each stage are the same number.
    static constexpr int WORM_TRANFORM_1 = 601, WORM_TRANFORM_2 = 602, WORM_TRANFORM_3 = 10;
};

// The types of the pieces on the field. The types 1 to 6 are vegetables.
struct BallType {
    static constexpr int UNDEFINED = -1;
    static constexpr int INHERIT = -1; // tells BubbleAction::TRANSFORM to keep the piece's old type or subtype
    static constexpr int PEPPER = 1, WATERMELON = 2, PUMPKIN = 3, TOMATO = 4, AUBERGINE = 5, MELON = 6;
    static constexpr int BASE_TYPES_TOTAL = 6;
    static constexpr int PEPPERBOX = 8;
    static constexpr int WORM = 10; // the butterfly, which is the last stage of a worm
    static constexpr int SAND_WORM_ATTACK = 31, SAND_WORM_RETREAT = 32, SAND_WORM_HOLE = 33;
    static constexpr int SNAIL = 500, GOO = 501;
    static constexpr int BASKET = 700, STORAGE_PART = 701, MINI_BASKET = 705, CAULDRON = 710, PIZZA = 720;
    static constexpr int FLASK_GREEN = 800, FLASK_RED = 801, SHIVERS_GREEN = 802, SHIVERS_RED = 803;
    static constexpr int BOX_PEPPER = 901, BOX_WATERMELON = 902, BOX_PUMPKIN = 903, BOX_TOMATO = 904, BOX_AUBERGINE = 905,
                         BOX_MELON = 906;
    static constexpr int BOX_SUPER = 907, BOX_GOOD = 908, BOX_BAD = 909;

    // No piece has these types. They are only used as codes for the targets of a level.
    static constexpr int FLOWER_RED = 19, FLOWER = 20, CLOUD = 21;
    // The following codes combine a type and a subtype (see BallPrimeType). For example, a piece with the code CHERRYBOMB_TOMATO
    // has the type TOMATO.
    static constexpr int CHERRYBOMB_PEPPER = 81, CHERRYBOMB_WATERMELON = 82, CHERRYBOMB_PUMPKIN = 83, CHERRYBOMB_TOMATO = 84,
                         CHERRYBOMB_AUBERGINE = 85, CHERRYBOMB_MELON = 86;
    static constexpr int BUG_PEPPER = 91; // if a level has the target 91, bugs on all kinds of vegetables count
    static constexpr int BUG_WATERMELON = 92, BUG_PUMPKIN = 93, BUG_TOMATO = 94, BUG_AUBERGINE = 95, BUG_MELON = 96;

    static constexpr int DEFAULT_STATE_BALL = 1;

    static constexpr bool isBaseType(int type) { return type >= PEPPER && type <= MELON; }
    static constexpr bool isSuperType(int subtype) { // true if the piece is a super vegetable
        return (subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE) ||
               subtype == BallSubtype::TIMER_BOMB_WATERMELON;
    }
    static constexpr bool isFlaskType(int type) { return type == FLASK_GREEN || type == FLASK_RED; }
    static constexpr bool isBoxType(int type) { return type >= BOX_PEPPER && type <= BOX_BAD; }
    // Returns the type of the vegetable that is painted on the box.
    static constexpr int getPrimitiveTypeBox(int boxType) { return boxType - BOX_PEPPER + PEPPER; }
    static constexpr bool isCherryBombType(int code) { return code >= CHERRYBOMB_PEPPER && code <= CHERRYBOMB_MELON; }
    static std::vector<int> getCherryBombs() {
        return {CHERRYBOMB_PEPPER, CHERRYBOMB_WATERMELON, CHERRYBOMB_PUMPKIN,
                CHERRYBOMB_TOMATO, CHERRYBOMB_AUBERGINE,  CHERRYBOMB_MELON};
    }
};

} // namespace hollyfen
