#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace hollyfen {

// A target of a level. If `key` begins with "c", the player must remove glass or overlays. Otherwise, they must collect pieces.
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey, int target = 0);

    bool isKnown() const;
    const char* icon() const; // returns the name of the picture in the icon atlas; null: there is no picture
    bool isMet() const { return count >= target; }

    std::string key;
    int cellType = 0;                           // code of the glass or overlay to remove, see CellTarget; 0: collect pieces
    std::optional<BallPrimeType> ballPrimeType; // the pieces to collect; empty: remove glass or overlays
    int primeType = 0;                          // code of the pieces to collect, see PieceCode; 0: remove glass or overlays
    int target = 0;                             // number of pieces or cells that are required
    int count = 0;                              // number of pieces or cells so far; can be higher than `target`
};

} // namespace hollyfen
