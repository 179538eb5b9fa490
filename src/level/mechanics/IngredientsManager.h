#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

namespace hollyfen {

// Which pepperboxes, flasks and boxes are due to enter the field. The queue is only a shuffled view of the counters: a kind that
// is taken from it and never made comes back.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::Supply>& supplies, const LevelData::Requirements& targets);

    void reset();               // before each attempt at a start field
    void updateTurn(int moves); // made so far; fewer again after moves were bought
    void addIngredientCreated(int type);
    void addIngredientCollected(int type);
    void updateQueue();

    int ingredientsToAddTotal() const { return int(queue_.size()); }
    int getCertainTypeOfIngredientToAdd(int keyType); // takes one that may enter at such a cell; 0 when there is none
    int getIngredientCargo(int type) const;           // cells that a flask or box hits

private:
    int dueOf(const IngredientConfiguration& kind) const;

    std::vector<IngredientConfiguration> kinds_;
    std::vector<int> queue_;
    int turn_ = 0;
};

} // namespace hollyfen
