#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace hollyfen {

// One target of a level: how many pieces to collect, or how many objects to clear from cells. The key of a cell target begins
// with "c".
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey, int target = 0);

    bool isKnown() const;
    const char* icon() const; // name in the icon atlas; null if there is no icon
    bool isMet() const { return count >= target; }

    std::string key;
    int cellType = 0;                           // for a cell target: its code, see CellTarget
    std::optional<BallPrimeType> ballPrimeType; // for a piece target
    int primeType = 0;                          // the prime code of `ballPrimeType`
    int target = 0, count = 0;                  // `count` may exceed `target`
};

} // namespace hollyfen
