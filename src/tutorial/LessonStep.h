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

// One step of a level's lesson, as its record has it and as the field lies at this moment.
struct LessonStep {
    static constexpr int HINT_CELL_NONE = 0, HINT_CELL_PASSIVE = 1, HINT_CELL_ACTIVE = 2, HINT_CELL_PASSIVE_SUGGEST = 3,
                         HINT_CELL_ACTIVE_SUGGEST = 4;
    static constexpr int CAT_POSITION_TOP_LEFT = 1, CAT_POSITION_TOP_RIGHT = 2, CAT_POSITION_BOTTOM_LEFT = 3,
                         CAT_POSITION_BOTTOM_RIGHT = 4;

    struct Cell {
        int column, row;
        bool active;
        rt::Rect area() const; // in the field
    };
    enum class End {
        Action,    // a move among its active cells, its booster, or its cauldron
        Tap,       // it offers nothing to do
        MoveOrTap, // it marks nothing and leaves the field to the player
        Spoiled,   // a cascade has taken away the move that it was to show
    };

    LessonStep(const BubbleField& field, int number); // from 1
    static int count(const BubbleField& field);
    static std::vector<Cell> piecesOfRow(const BubbleField& field, int row);
    // What an element's name stands for on the panel just now; none for a booster that it lacks.
    static rt::DisplayObject* find(const std::string& element);
    static bool isBooster(const std::string& element);

    bool allows(int column, int row) const; // that piece may be moved
    bool hasActiveCell() const;
    bool hasText() const { return text.size() > 1; }
    bool lacksBooster() const; // it names one that the player does not own
    End end() const;

    std::vector<Cell> cells;               // the lit ones
    std::vector<std::pair<int, int>> hint; // rows and columns of the pieces that shake
    std::vector<std::string> elements;     // of the panel
    std::string text;                      // its key
    int corner = 0;                        // the cook's; 0 leaves it to the pieces

private:
    void readMatrix();

    const BubbleField* field_;
    const std::vector<std::vector<int>>* matrix_;
    bool marksCells_ = false;
};

} // namespace hollyfen
