#include "runtime/data/Random.h"

#include <bit>

namespace rt {

namespace {
// Returns the next 64 random bits for a seed and advances the seed (SplitMix64). Similar seeds give very different results.
std::uint64_t nextSeedBits(std::uint64_t& seed) {
    std::uint64_t z = seed += 0x9e3779b97f4a7c15;
    z = (z ^ (z >> 30)) * 0xbf58476d1ce4e5b9;
    z = (z ^ (z >> 27)) * 0x94d049bb133111eb;
    return z ^ (z >> 31);
}
} // namespace

void Random::reseed(std::uint64_t seed) {
    for (std::uint64_t& part : state_) part = nextSeedBits(seed);
}

// Returns the next 64 random bits. All other random numbers are calculated from these bits. This is the well-known algorithm
// xoshiro256**. Its numbers and the order of its lines are fixed, so there is nothing to adjust here.
std::uint64_t Random::nextBits() {
    // Calculate the result from the current state.
    const std::uint64_t result = std::rotl(state_[1] * 5, 7) * 9;

    // Change the state for the next call.
    const std::uint64_t shifted = state_[1] << 17;
    state_[2] ^= state_[0];
    state_[3] ^= state_[1];
    state_[1] ^= state_[2];
    state_[0] ^= state_[3];
    state_[2] ^= shifted;
    state_[3] = std::rotl(state_[3], 45);
    return result;
}

double Random::fraction() { return double(nextBits() >> 11) * 0x1p-53; } // 53 random bits: as many as a double can store

// Returns a random whole number from 0 to `count` - 1. All these numbers are equally likely.
int Random::integerBelow(int count) {
    if (count < 1) return 0;

    // Draw a random number with 32 bits. The result is the remainder of its division by `count`.
    //
    // The highest numbers would make small results more likely. So if the number is not below `limit`, draw again. `limit` is the
    // largest multiple of `count` in the range.
    const std::uint64_t range = std::uint64_t(1) << 32;
    const std::uint64_t limit = range - range % std::uint64_t(count);
    std::uint64_t number = nextBits() >> 32;
    while (number >= limit) number = nextBits() >> 32;
    return int(number % std::uint64_t(count));
}

double Random::between(double low, double high) { return low + fraction() * (high - low); }

Random& gameplayRandom() {
    static Random stream(1);
    return stream;
}

Random& visualRandom() {
    static Random stream(2);
    return stream;
}

void seedRandom(std::uint64_t seed) {
    gameplayRandom().reseed(nextSeedBits(seed));
    visualRandom().reseed(nextSeedBits(seed));
}

} // namespace rt
