#pragma once

#include <cstdint>
#include <string_view>

namespace hollyfen {

// The checksum CRC-32. The game uses it to turn names and ids into short numbers.
class CRC32 {
public:
    static std::uint32_t checkSum(std::string_view bytes);
};

} // namespace hollyfen
