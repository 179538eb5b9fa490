#pragma once

#include <cstdint>
#include <string_view>

namespace hollyfen {

// The checksum that turns an identifier into a short number.
class CRC32 {
public:
    static std::uint32_t checkSum(std::string_view bytes);
};

} // namespace hollyfen
