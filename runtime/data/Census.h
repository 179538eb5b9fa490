#pragma once

#include <cstddef>

// Functions that count existing objects. Tests and benchmarks use the numbers to find leaks.
namespace rt::census {

std::size_t listenerCount(); // without listeners whose owner was destroyed or disposed of
std::size_t timerCount();
std::size_t textureCount();

} // namespace rt::census
