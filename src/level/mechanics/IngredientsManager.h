#pragma once

#include "data/LevelData.h"

namespace hollyfen {

// What the level brings into the field besides vegetables, and when. Not built yet.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::Supply>&, const LevelData::Requirements&) {}
    void reset() {}
    int ingredientsToAddTotal() const { return 0; }
    int getCertainTypeOfIngredientToAdd(int) { return 0; } // for a key code; 0 when there is none
    int getIngredientCargo(int) const { return 0; }        // cells that a flask or box affects
    void addIngredientCreated(int) {}
    void addIngredientCollected(int) {}
    void updateTurn(int) {} // moves made
    bool areAllIngredientsComplete() const { return false; }
};

} // namespace hollyfen
