#pragma once

namespace hollyfen {

// Special cells through which pieces enter or leave the field. A level's `keyMap` contains these codes, and 0 for all other
// cells.
struct KeyCellType {
    static constexpr int DROP_INGREDIENTS = 1;    // all kinds of ingredients enter the field through this cell
    static constexpr int DROP_ELEMENTS = 2;       // vegetables enter the field through this cell
    static constexpr int COLLECT_INGREDIENTS = 3; // ingredients leave the field through this cell
    static constexpr int DROP_PEPPERBOXES = 4;
    static constexpr int DROP_FLASKS = 5;
    static constexpr int DROP_BOXES = 6;
    static constexpr int SPAWN_BUG = 7;

    static constexpr bool isAnyDropIngredientKeyType(int code) {
        return code == DROP_INGREDIENTS || code == DROP_PEPPERBOXES || code == DROP_FLASKS || code == DROP_BOXES;
    }
    static constexpr bool isAnyDropKeyType(int code) { return code == DROP_ELEMENTS || isAnyDropIngredientKeyType(code); }
};

} // namespace hollyfen
