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

// Converts the text to UTF-16, and returns only the low byte of each unit, because the game server expects Base64 of these bytes.
std::string lowBytesOfUtf16(std::string_view text) {
    std::string bytes;
    for (const char32_t character : rt::utf8::decode(text)) {
        char32_t lastUnit = character;
        const bool hasTwoUnits = character > 0xffff;
        if (hasTwoUnits) {
            const char32_t firstUnit = 0xd800 + ((character - 0x10000) >> 10);
            bytes += char(firstUnit & 0xff);
            lastUnit = 0xdc00 + (character & 0x3ff);
        }
        bytes += char(lastUnit & 0xff);
    }
    return bytes;
}

} // namespace

// Each group of three bytes becomes four characters. If the last group is shorter, "=" fills the missing characters.
std::string Base64::Encode(std::string_view text) {
    const std::string bytes = lowBytesOfUtf16(text); // the game server expects this, although it damages characters above U+00FF
    std::string encoded;
    int charactersInLine = 0;
    for (std::size_t start = 0; start < bytes.size(); start += 3) {
        const std::size_t byteCount = std::min<std::size_t>(3, bytes.size() - start);
        std::uint32_t group = 0; // 24 bits
        for (std::size_t i = 0; i < 3; ++i) {
            const std::uint32_t byte = i < byteCount ? static_cast<unsigned char>(bytes[start + i]) : 0;
            group = group << 8 | byte;
        }
        for (std::size_t i = 0; i < 4; ++i) {
            const std::uint32_t sixBits = group >> (18 - 6 * i) & 63;
            encoded += i <= byteCount ? alphabet[sixBits] : '=';
        }
        charactersInLine += 4;
        if (byteCount == 3 && charactersInLine == lineLength) { // no line feed after a "="
            encoded += '\n';
            charactersInLine = 0;
        }
    }
    return encoded;
}

std::string Base64::Decode(std::string_view text) {
    std::string bytes;
    std::uint32_t bits = 0;
    int pendingBits = 0; // number of bits that are decoded but not yet in `bytes`
    for (const char character : text) {
        const int value = characterValues[static_cast<unsigned char>(character)];
        if (value == invalidCharacter) continue;
        bits = bits << 6 | std::uint32_t(value);
        pendingBits += 6;
        if (pendingBits < 8) continue;
        pendingBits -= 8;
        bytes += char(bits >> pendingBits & 0xff);
    }
    return bytes;
}

} // namespace hollyfen
