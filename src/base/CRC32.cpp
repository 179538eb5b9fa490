#include "base/CRC32.h"

#include <array>

namespace hollyfen {
namespace {

constexpr std::uint32_t polynomial = 0xedb88320;

// A lookup table that makes the calculation faster: the polynomial division of each possible byte.
constexpr std::array<std::uint32_t, 256> checkSumTable = [] {
    std::array<std::uint32_t, 256> all{};
    for (std::uint32_t i = 0; i < 256; ++i) {
        std::uint32_t value = i;
        for (int bit = 0; bit < 8; ++bit) {
            const bool isLowestBitSet = value & 1;
            value >>= 1;
            if (isLowestBitSet) value ^= polynomial;
        }
        all[i] = value;
    }
    return all;
}();

} // namespace

std::uint32_t CRC32::checkSum(std::string_view bytes) {
    std::uint32_t sum = ~0u;
    for (const char byte : bytes) {
        const std::uint32_t tableIndex = (sum ^ static_cast<unsigned char>(byte)) & 0xff;
        sum = checkSumTable[tableIndex] ^ (sum >> 8);
    }
    return ~sum;
}

} // namespace hollyfen
