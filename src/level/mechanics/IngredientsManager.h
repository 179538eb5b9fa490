#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

namespace hollyfen {

// Decides which pepperboxes, flasks and boxes enter the field next. These pieces wait in a queue. After each move, and whenever
// such a piece is created or collected, the queue is replaced by a new queue with all pieces that are missing at that time. So if
// a piece is taken from the queue but then not created, the next queue contains it again.
class IngredientsManager {
public:
    IngredientsManager(const std::vector<LevelData::Supply>& supplies, const LevelData::Requirements& targets);

    void reset(); // must be called before each attempt to fill the field at the start of the level
    // `moves`: number of moves that the player has made. This number decreases when the player buys moves.
    void updateTurn(int moves);
    void addIngredientCreated(int type);
    void addIngredientCollected(int type);
    void updateQueue();

    int ingredientsToAddTotal() const { return int(queue_.size()); }
    // Finds the first piece in the queue that can enter the field at a cell with the KeyCellType `keyType`, and removes this
    // piece from the queue. Returns the type of the piece, or 0 if there is none.
    int getCertainTypeOfIngredientToAdd(int keyType);
    int getIngredientCargo(int type) const; // number of cells that a flask or box affects when it breaks

private:
    int dueOf(const IngredientConfiguration& kind) const;

    std::vector<IngredientConfiguration> kinds_;
    std::vector<int> queue_;
    int turn_ = 0;
};

} // namespace hollyfen
