#pragma once

#include <algorithm>

namespace hollyfen {

// Decides when a level must create more pieces of one type, such as green flasks. The functions of this class have a parameter
// `turn`: the number of moves that the player has made, minus the number of moves bought.
class IngredientConfiguration {
public:
    IngredientConfiguration(int type, int required, int createPeriod, int onFieldMin, int affectedCellCount = 0)
        : type(type), required(required), createPeriod(createPeriod), onFieldMin(onFieldMin),
          affectedCellCount(affectedCellCount) {}

    const int type;
    const int required; // how many the player must collect; 0: this type is not a target of the level
    int created = 0;
    int collected = 0;      // number of pieces of this type that the player has brought to the bottom or destroyed
    const int createPeriod; // one more piece is due every `createPeriod` moves; 0: never
    int createdByPeriod = 0;
    const int onFieldMin;        // the level keeps at least this many pieces of this type on the field
    const int affectedCellCount; // if the type is a flask or box: number of cells that are affected when it breaks

    void reset() { created = collected = createdByPeriod = 0; }

    // Returns how many pieces the level should create now. The result is negative if the level has already created too many
    // pieces. This can happen when the player buys moves, because `turn` then decreases.
    int countToCreate(int onField, int turn) const { return std::max(0, onFieldMin - onField) + periodicPiecesDue(turn); }

    // Must be called for each new piece of this type. If `createPeriod` requires another piece now, the new piece fulfils this
    // requirement.
    void countNewPiece(int turn) {
        ++created;
        if (periodicPiecesDue(turn) > 0) ++createdByPeriod;
    }

private:
    int periodicPiecesDue(int turn) const { return createPeriod != 0 && turn != 0 ? turn / createPeriod - createdByPeriod : 0; }
};

} // namespace hollyfen
