#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace hollyfen {

// One target of a level: so many of a piece, or of what is cleared from a cell (a key that begins with "c").
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey, int target = 0);

    bool isKnown() const;
    const char* icon() const; // in the atlas of icons; none when nobody has drawn one
    bool isMet() const { return count >= target; }

    std::string key;
    int cellType = 0;                           // of a cell target, see CellTarget
    std::optional<BallPrimeType> ballPrimeType; // of a piece target
    int primeType = 0;                          // the same as one number
    int target = 0, count = 0;                  // it goes on counting past the target
};

} // namespace hollyfen
