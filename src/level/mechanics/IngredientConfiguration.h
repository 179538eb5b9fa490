#pragma once

#include <algorithm>

namespace hollyfen {

// Counts how many pieces of one type a level needs on its field, and how many it has already created. The parameter `turn` is
// always the number of moves made.
class IngredientConfiguration {
public:
    IngredientConfiguration(int type, int required, int createPeriod, int onFieldMin, int cargo = 0)
        : type(type), required(required), createPeriod(createPeriod), onFieldMin(onFieldMin), cargo(cargo) {}

    const int type;
    const int required; // number in the level's targets
    int created = 0;
    int collected = 0;      // brought to the bottom or destroyed
    const int createPeriod; // one more piece is due every `createPeriod` moves; 0: never
    int createdByPeriod = 0;
    const int onFieldMin;
    const int cargo; // number of cells that a flask or box affects

    void reset() { created = collected = createdByPeriod = 0; }

    // Returns how many pieces are due: the number missing to `onFieldMin`, plus the number due by `createPeriod`. When the player
    // buys moves, `turn` decreases. The second number can then be negative and reduce the first.
    int due(int onField, int turn) const { return std::max(0, onFieldMin - onField) + owedByPeriod(turn); }

    // If a piece is due by `createPeriod`, any new piece counts as that piece, whatever the reason for creating it.
    void countCreated(int turn) {
        ++created;
        if (owedByPeriod(turn) > 0) ++createdByPeriod;
    }

private:
    int owedByPeriod(int turn) const { return createPeriod != 0 && turn != 0 ? turn / createPeriod - createdByPeriod : 0; }
};

} // namespace hollyfen
