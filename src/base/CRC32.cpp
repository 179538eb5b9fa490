#include "base/CRC32.h"

#include <array>

namespace hollyfen {
namespace {

constexpr std::array<std::uint32_t, 256> checkSumTable = [] {
    std::array<std::uint32_t, 256> all{};
    for (std::uint32_t i = 0; i < 256; ++i) {
        std::uint32_t value = i;
        for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xedb88320u : value >> 1;
        all[i] = value;
    }
    return all;
}();

} // namespace

std::uint32_t CRC32::checkSum(std::string_view bytes) {
    std::uint32_t sum = ~0u;
    for (const char byte : bytes) sum = checkSumTable[(sum ^ static_cast<unsigned char>(byte)) & 0xff] ^ sum >> 8;
    return ~sum;
}

} // namespace hollyfen
