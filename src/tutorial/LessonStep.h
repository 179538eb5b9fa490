#pragma once

#include "runtime/display/Geometry.h"

#include <string>
#include <utility>
#include <vector>

namespace rt {
class DisplayObject;
}

namespace hollyfen {

class BubbleField;

// One step of a level's lesson, created from the level's data and the current state of the field.
struct LessonStep {
    static constexpr int HINT_CELL_NONE = 0, HINT_CELL_PASSIVE = 1, HINT_CELL_ACTIVE = 2, HINT_CELL_PASSIVE_SUGGEST = 3,
                         HINT_CELL_ACTIVE_SUGGEST = 4;
    static constexpr int CAT_POSITION_TOP_LEFT = 1, CAT_POSITION_TOP_RIGHT = 2, CAT_POSITION_BOTTOM_LEFT = 3,
                         CAT_POSITION_BOTTOM_RIGHT = 4;

    struct Cell {
        int column, row;
        bool isTouchable;             // true if the player can touch the piece in this cell
        rt::Rect areaInField() const; // returns the cell's area in the coordinates of the field
    };
    // What the player must do to end the step.
    enum class PlayerTask {
        FollowInstructions, // swap two active cells, or use the highlighted booster or cauldron
        Tap,                // tap anywhere; the step only explains something
        MoveOrTap,          // make any move, or tap anywhere; the step highlights no cells
        Impossible, // the player can do nothing: the swap that the step asks for is impossible, so the step must be skipped
    };

    LessonStep(const BubbleField& field, int number); // `number`: number of the step within the lesson, from 1
    static int countSteps(const BubbleField& field);
    static std::vector<Cell> piecesOfRow(const BubbleField& field, int row);
    // Returns an object on the level's panel, such as a booster's button. `element`: the object's name in the level's data
    static rt::DisplayObject* findElement(const std::string& element);
    static bool isBooster(const std::string& element);

    bool allowsMove(int column, int row) const; // returns true if the player may move the piece in this cell
    bool hasTouchableCell() const;
    bool hasText() const { return textKey.size() > 1; }
    bool lacksBooster() const; // returns true if the step needs a booster that the player does not have
    PlayerTask playerTask() const;

    std::vector<Cell> cells;                        // the highlighted cells
    std::vector<std::pair<int, int>> shakingPieces; // row and column of each piece that shakes to show the player the right move
    std::vector<std::string> panelElements;         // names of the highlighted objects on the level's panel
    std::string textKey;                            // key of the text that the cook says
    // The corner of the screen in which the cook stands, as a CAT_POSITION constant. 0: she stands opposite the pieces that the
    // player must move.
    int cornerForCook = 0;

private:
    bool acceptsAnyMove() const; // if true, the step highlights no cells
    void addHighlightedCells();
    void addMarkedCells();

    const BubbleField* field_;
    const std::vector<std::vector<int>>* cellMap_; // null if the player can move all pieces
};

} // namespace hollyfen
