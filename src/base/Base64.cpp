#include "base/Base64.h"

#include "runtime/data/Utf8.h"

#include <array>
#include <cstdint>

namespace hollyfen {
namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int lineLength = 76;
constexpr int invalidCharacter = -1;

constexpr std::array<int, 256> characterValues = [] {
    std::array<int, 256> table{};
    table.fill(invalidCharacter);
    for (std::size_t i = 0; i < alphabet.size(); ++i) table[static_cast<unsigned char>(alphabet[i])] = int(i);
    return table;
}();

} // namespace

std::string Base64::Encode(std::string_view text) {
    std::string bytes;
    for (const char32_t character : rt::utf8::decode(text)) {
        // A character above 0xffff has two UTF-16 units. Append the low byte of each unit.
        if (character > 0xffff) bytes += char((0xd800 + ((character - 0x10000) >> 10)) & 0xff);
        bytes += char(character & 0xff);
    }

    std::string encoded;
    int written = 0;
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const std::size_t count = std::min<std::size_t>(3, bytes.size() - i);
        std::uint32_t group = 0;
        for (std::size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? static_cast<unsigned char>(bytes[i + k]) : 0u);
        for (std::size_t k = 0; k < 4; ++k) encoded += k <= count ? alphabet[group >> (18 - 6 * k) & 63] : '=';
        if (count == 3 && (written += 4) == lineLength) { // no line feed after a "="
            encoded += '\n';
            written = 0;
        }
    }
    return encoded;
}

std::string Base64::Decode(std::string_view text) {
    std::string bytes;
    std::uint32_t bits = 0;
    int held = 0; // number of bits that are decoded but not yet in `bytes`
    for (const char character : text) {
        const int value = characterValues[static_cast<unsigned char>(character)];
        if (value == invalidCharacter) continue;
        bits = bits << 6 | std::uint32_t(value);
        held += 6;
        if (held < 8) continue;
        held -= 8;
        bytes += char(bits >> held & 0xff);
    }
    return bytes;
}

} // namespace hollyfen
