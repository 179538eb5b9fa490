#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace hollyfen {

// A target of a level. If `key` begins with "c", the player must remove glass or overlays. Otherwise, they must collect pieces.
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey, int target = 0);

    bool isKnown() const;
    const char* iconName() const; // returns the name of the picture in the icon atlas; null: there is no picture
    bool isMet() const { return collectedCount >= requiredCount; }

    std::string key;
    // Code of the glass or overlay that the player must remove, see ObstacleToRemove. 0 if the player must collect pieces
    // instead.
    int cellType = 0;
    // The pieces that the player must collect. Empty if the player must remove glass or overlays instead.
    std::optional<BallPrimeType> ballPrimeType;
    int primeType = 0;      // code of the pieces in `ballPrimeType`, see PieceInfo; 0 if `ballPrimeType` is empty
    int requiredCount = 0;  // number of pieces or cells that are required
    int collectedCount = 0; // number of pieces or cells so far; can be higher than `requiredCount`
};

} // namespace hollyfen
