#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

// Files of compressed textures.
namespace rt::astc {

struct Header {
    int blockWidth = 0, blockHeight = 0;
    int width = 0, height = 0;
    std::string_view blocks; // exactly as many bytes as the size needs
};

std::optional<Header> readHeader(std::string_view file); // none for damaged or cut data
// On all cores, one file at a time. 0xAARRGGBB, as the file holds it; none when the data cannot be decoded.
std::unique_ptr<std::uint32_t[]> decode(const Header& file);

} // namespace rt::astc
