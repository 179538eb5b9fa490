#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace hollyfen {

// A target of a level. The player must either collect pieces, or remove glass or overlays from cells. In the second case, `key`
// begins with "c".
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey, int target = 0);

    bool isKnown() const;
    const char* icon() const; // returns the name of the picture in the icon atlas; null: there is no picture
    bool isMet() const { return count >= target; }

    std::string key;
    int cellType = 0;                           // what to remove from cells (a code from CellTarget); 0: collect pieces
    std::optional<BallPrimeType> ballPrimeType; // which pieces to collect
    int primeType = 0;                          // the code of these pieces, see PieceCode; 0: remove something from cells
    int target = 0;                             // number that the player must reach
    int count = 0;                              // number that the player has reached; may be higher than `target`
};

} // namespace hollyfen
