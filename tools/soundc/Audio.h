#pragma once

#include <cstddef>
#include <vector>

// Stereo samples. All sounds of the game have the same sample rate.
struct Audio {
    static constexpr int rate = 44100;

    std::vector<float> left, right;

    Audio() = default;
    explicit Audio(std::size_t size) : left(size), right(size) {}

    std::size_t size() const { return left.size(); }
    double seconds() const { return double(size()) / rate; }
};
