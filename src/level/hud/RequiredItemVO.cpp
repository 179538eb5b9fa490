#include "level/hud/RequiredItemVO.h"

#include <charconv>

namespace hollyfen {

namespace {

int numberAfter(const std::string& key, std::size_t start) {
    int number = 0;
    std::from_chars(key.data() + std::min(start, key.size()), key.data() + key.size(), number);
    return number;
}

} // namespace

RequiredItemVO::RequiredItemVO(std::string targetKey) : key(std::move(targetKey)) {
    if (key.starts_with('c')) {
        cellType = numberAfter(key, 1);
    } else {
        primeType = numberAfter(key, 0);
        ballPrimeType = BallPrimeType::fromPrime(primeType);
    }
}

} // namespace hollyfen
