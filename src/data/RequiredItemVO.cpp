#include "data/RequiredItemVO.h"

#include "data/LevelCodes.h"

#include <charconv>

namespace hollyfen {

namespace {

// Returns the number that begins at the position `start` in `key`. Returns 0 if the rest of `key` is not a number.
int parseNumberAt(const std::string& key, std::size_t start) {
    int number = 0;
    const char* const end = key.data() + key.size();
    return std::from_chars(key.data() + start, end, number).ptr == end ? number : 0;
}

} // namespace

// Creates a target of a level: something that the player must collect. `targetKey` says what to collect, for example "4" for
// tomatoes or "c51" for glass. `target` is the required number.
RequiredItemVO::RequiredItemVO(std::string targetKey, int target) : key(std::move(targetKey)), requiredCount(target) {
    const bool isCellTarget = key.starts_with('c');
    if (isCellTarget) {
        // The player must remove glass or obstacles from the cells. The code follows after the "c".
        cellType = parseNumberAt(key, 1);
    } else {
        // The player must collect pieces. `primeType` is the code of these pieces. `ballPrimeType` contains the type and the
        // subtype that belong to this code. For example, the code 24 has the type "tomato" and the subtype "L bomb".
        primeType = parseNumberAt(key, 0);
        ballPrimeType = BallPrimeType::fromPrime(primeType);
    }
}

bool RequiredItemVO::isKnown() const { return ObstacleToRemove::find(cellType) || PieceInfo::find(primeType); }

const char* RequiredItemVO::iconName() const {
    if (const ObstacleToRemove* const cell = ObstacleToRemove::find(cellType)) return cell->iconName;
    const PieceInfo* const piece = PieceInfo::find(primeType);
    return piece ? piece->iconName : nullptr;
}

} // namespace hollyfen
