#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

// Reads texture files in the compressed ASTC format.
namespace rt::astc {

struct Header {
    int blockWidth = 0, blockHeight = 0;
    int width = 0, height = 0;
    std::string_view compressedPixels; // a view of the data that was passed to readHeader()
};

std::optional<Header> readHeader(std::string_view file); // returns no value if the data is damaged
// Decodes the pixels on several CPU cores. Returns 0xAARRGGBB values, or null if the data cannot be decoded. Not thread-safe.
std::unique_ptr<std::uint32_t[]> decode(const Header& file);

} // namespace rt::astc
