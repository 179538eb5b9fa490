#pragma once

namespace hollyfen {

// Entries and exits of the field: the codes of a level's `keyMap`. 0 means neither.
struct KeyCellType {
    static constexpr int DROP_INGREDIENTS = 1; // ingredients of every kind enter here
    static constexpr int DROP_ELEMENTS = 2;
    static constexpr int COLLECT_INGREDIENTS = 3; // ingredients leave the field here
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
