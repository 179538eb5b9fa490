#pragma once

namespace hollyfen {

class BubbleCell;

// The white pulse on the cell that a booster or a jug would reach.
class SelectionCells {
public:
    static constexpr double SELECT_ANIM_DURATION = 1, SELECTION_MAX_ALPHA = 0.8;
    static void init(); // once the field exists
    static void updateSingleSelection(BubbleCell* cell);
    static void selectRow(int row); // besides the single cell, until that changes
    static void stopGroupSelection();
    static BubbleCell* currentCell(); // the highlighted one
};

} // namespace hollyfen
