#pragma once

#include <bit>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace hollyfen {

// Reads big-endian numbers from untrusted data. All functions that read data throw DamagedData if too few bytes are left.
class ByteReader {
public:
    struct DamagedData : std::runtime_error {
        using runtime_error::runtime_error;
    };

    explicit ByteReader(std::string_view bytes) : unreadBytes_(bytes) {}

    std::size_t bytesLeft() const { return unreadBytes_.size(); }
    // Returns `count` as an integer. Throws DamagedData if fewer than `count` elements of `bytesEach` bytes are left.
    std::size_t checkedCount(double count, std::size_t bytesEach = 1) const {
        if (!(count >= 0 && count <= double(bytesLeft() / bytesEach))) throw DamagedData("a length beyond the end of the file");
        return std::size_t(count);
    }
    std::string_view takeBytes(std::size_t length) {
        const std::string_view taken = unreadBytes_.substr(0, checkedCount(double(length)));
        unreadBytes_.remove_prefix(length);
        return taken;
    }
    template <class Integer>
    Integer read() {
        std::uint64_t bits = 0;
        for (const char byte : takeBytes(sizeof(Integer))) bits = bits << 8 | static_cast<unsigned char>(byte);
        return static_cast<Integer>(bits);
    }
    double readDouble() { return std::bit_cast<double>(read<std::uint64_t>()); }

private:
    std::string_view unreadBytes_;
};

} // namespace hollyfen
