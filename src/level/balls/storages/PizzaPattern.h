#pragma once

#include "data/BubblePosition.h"

#include <iterator>

namespace hollyfen {

// Numbers the eight neighbouring cells of a pizza. A pizza covers two by two cells.
struct PizzaPattern {
    // Returns the number of a cell beside the pizza, clockwise from 0 to 7; -1: any other cell. `pizza`: position of the pizza's
    // top left cell.
    static int getNumberSector(BubblePosition pizza, BubblePosition cell) {
        constexpr int neighbours[][2] = {{-1, 0}, {0, -1}, {1, -1}, {2, 0}, {2, 1}, {1, 2}, {0, 2}, {-1, 1}};
        const int right = cell.x - pizza.x, down = cell.y - pizza.y;
        for (int number = 0; number < std::ssize(neighbours); ++number)
            if (neighbours[number][0] == right && neighbours[number][1] == down) return number;
        return -1;
    }
};

} // namespace hollyfen
