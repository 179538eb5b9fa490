#pragma once

#include "vo/BallPrimeType.h"

#include <string>

namespace hollyfen {

// One target of a level. Not built yet.
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey)
        : key(std::move(targetKey)), cellType(key[0] == 'c' ? std::stoi(key.substr(1)) : 0), primeType(cellType ? 0 : std::stoi(key)),
          ballPrimeType(BallPrimeType::fromPrime(primeType)) {}
    std::string key;
    int cellType;  // of a cell target, else 0
    int primeType; // of a piece target, else 0
    BallPrimeType ballPrimeType;
    int target = 0, count = 0;
};

} // namespace hollyfen
