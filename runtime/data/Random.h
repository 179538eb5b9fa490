#pragma once

#include <cstdint>
#include <utility>

namespace rt {

// A random number generator that gives the same numbers for the same seed. The game uses no other source of random numbers.
class Random {
public:
    explicit Random(std::uint64_t seed = 1) { reseed(seed); }
    void reseed(std::uint64_t seed);
    std::uint64_t nextBits();
    double fraction();                       // 0 <= x < 1
    int integerBelow(int count);             // 0 to count - 1, all equally likely; 0 if count < 1
    double between(double low, double high); // low <= x < high
    bool chance(double probability) { return fraction() < probability; }

    template <class List>
    void shuffle(List& list) { // all orders are equally likely
        for (std::size_t i = list.size(); i > 1; --i) std::swap(list[i - 1], list[std::size_t(integerBelow(int(i)))]);
    }

private:
    std::uint64_t state_[4]{};
};

Random& gameplayRandom();            // generator for everything that can change the outcome of a level
Random& visualRandom();              // generator for particles, idle animations and other effects that never change the outcome
void seedRandom(std::uint64_t seed); // seeds gameplayRandom() and visualRandom()

} // namespace rt
