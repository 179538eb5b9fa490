#pragma once

#include <cstdint>
#include <string_view>

namespace hollyfen {

// CRC-32, used to turn names and ids into short numbers.
class CRC32 {
public:
    static std::uint32_t checkSum(std::string_view bytes);
};

} // namespace hollyfen
