#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

namespace hollyfen {

// Decides which pepperboxes, flasks and boxes enter the field next. Their queue is rebuilt after each move, and whenever such a
// piece is created or collected.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::PieceSupply>& supplies, const LevelData::Requirements& targets);

    void reset(); // must be called before each attempt to fill the field at the start of the level
    // `moves`: number of moves that the player has made, minus the number of moves bought.
    void updateTurn(int moves);
    void addIngredientCreated(int type);
    void addIngredientCollected(int type);
    void updateQueue();

    int ingredientsToAddTotal() const { return int(queue_.size()); }
    // Chooses a piece for an empty cell. `keyType` is the cell's KeyCellType: some cells only accept flasks, for example. Removes
    // the piece from the queue and returns its type; 0: the queue contains no suitable piece.
    int getCertainTypeOfIngredientToAdd(int keyType);
    int getIngredientCargo(int type) const; // number of cells that a flask or box affects when it breaks

private:
    int countToCreate(const IngredientConfiguration& kind) const;

    std::vector<IngredientConfiguration> ingredientKinds_;
    std::vector<int> queue_;
    int turn_ = 0;
};

} // namespace hollyfen
