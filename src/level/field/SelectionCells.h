#pragma once

namespace hollyfen {

class BubbleCell;

// The pulsing white highlight on the cell at which the player is aiming a booster or a potion.
class SelectionCells {
public:
    static constexpr double SELECT_ANIM_DURATION = 1, SELECTION_MAX_ALPHA = 0.8;
    static void init(); // must be called after the field was created
    static void updateSingleSelection(BubbleCell* cell);
    // Highlights the whole row, until updateSingleSelection() or stopGroupSelection() is called.
    static void selectRow(int row);
    static void stopGroupSelection();
    static BubbleCell* currentCell(); // the cell that was passed to updateSingleSelection(); may be null
};

} // namespace hollyfen
