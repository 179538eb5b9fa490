#pragma once

#include <cstddef>
#include <vector>

// The samples of a stereo sound.
struct Audio {
    static constexpr int sampleRate = 44100; // number of samples per second, the same for all sounds of the game

    std::vector<float> left, right;

    Audio() = default;
    explicit Audio(std::size_t size) : left(size), right(size) {}

    std::size_t size() const { return left.size(); }
    double seconds() const { return double(size()) / sampleRate; }
};
