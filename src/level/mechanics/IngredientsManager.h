#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

namespace hollyfen {

// Decides which pepperboxes, flasks and boxes enter the field next. Their queue is rebuilt after each move, and whenever such a
// piece is created or collected.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::Supply>& supplies, const LevelData::Requirements& targets);

    void reset(); // must be called before each attempt to fill the field at the start of the level
    // `moves`: number of moves that the player has made, minus the number of moves bought.
    void updateTurn(int moves);
    void addIngredientCreated(int type);
    void addIngredientCollected(int type);
    void updateQueue();

    int ingredientsToAddTotal() const { return int(queue_.size()); }
    // Takes the first piece from the queue that can enter the field at a cell with this `keyType`. Returns its type, or 0 if
    // there is none.
    int getCertainTypeOfIngredientToAdd(int keyType);
    int getIngredientCargo(int type) const; // number of cells that a flask or box affects when it breaks

private:
    int dueOf(const IngredientConfiguration& kind) const;

    std::vector<IngredientConfiguration> kinds_;
    std::vector<int> queue_;
    int turn_ = 0;
};

} // namespace hollyfen
