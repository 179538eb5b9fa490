#pragma once

namespace hollyfen {

class BubbleCell;

// The pulsing white highlight on the cell that a booster or a jug would affect.
class SelectionCells {
public:
    static constexpr double SELECT_ANIM_DURATION = 1, SELECTION_MAX_ALPHA = 0.8;
    static void init(); // call it after the field has been created
    static void updateSingleSelection(BubbleCell* cell);
    static void selectRow(int row); // also highlights this row, until updateSingleSelection() is called
    static void stopGroupSelection();
    static BubbleCell* currentCell(); // the cell of the single selection, or null
};

} // namespace hollyfen
