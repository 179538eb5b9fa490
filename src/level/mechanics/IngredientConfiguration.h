#pragma once

#include <algorithm>

namespace hollyfen {

// How many pieces of one kind a level wants on its field, and how many it has had. `turn` is always the number of moves made.
class IngredientConfiguration {
public:
    IngredientConfiguration(int type, int required, int createPeriod, int onFieldMin, int cargo = 0)
        : type(type), required(required), createPeriod(createPeriod), onFieldMin(onFieldMin), cargo(cargo) {}

    const int type;
    const int required; // by the level's targets
    int created = 0;
    int collected = 0;      // delivered or blasted
    const int createPeriod; // moves for each further piece; 0 = none
    int createdByPeriod = 0;
    const int onFieldMin;
    const int cargo; // cells that a flask or box hits

    void reset() { created = collected = createdByPeriod = 0; }

    // What is missing of the least number, and what the period owes. Bought moves take the turn back: then the period is ahead,
    // and that may cancel the least number.
    int due(int onField, int turn) const { return std::max(0, onFieldMin - onField) + owedByPeriod(turn); }

    // A piece that comes for any reason also pays one that the period owes.
    void countCreated(int turn) {
        ++created;
        if (owedByPeriod(turn) > 0) ++createdByPeriod;
    }

private:
    int owedByPeriod(int turn) const { return createPeriod != 0 && turn != 0 ? turn / createPeriod - createdByPeriod : 0; }
};

} // namespace hollyfen
