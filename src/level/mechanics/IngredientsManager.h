#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

namespace hollyfen {

// Decides which pepperboxes, flasks and boxes are due to enter the field. The queue is always rebuilt from the counters and
// shuffled. If a type was taken from the queue but no piece was created, it is therefore queued again.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::Supply>& supplies, const LevelData::Requirements& targets);

    void reset();               // must be called before each attempt to create a start field
    void updateTurn(int moves); // number of moves made; decreases when the player buys moves
    void addIngredientCreated(int type);
    void addIngredientCollected(int type);
    void updateQueue();

    int ingredientsToAddTotal() const { return int(queue_.size()); }
    // Returns a type that may enter at a cell with this key, and removes it from the queue. 0: there is none.
    int getCertainTypeOfIngredientToAdd(int keyType);
    int getIngredientCargo(int type) const; // number of cells that a flask or box affects

private:
    int dueOf(const IngredientConfiguration& kind) const;

    std::vector<IngredientConfiguration> kinds_;
    std::vector<int> queue_;
    int turn_ = 0;
};

} // namespace hollyfen
