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

// Converts the text to UTF-16, where each unit has two bytes. Returns only the low byte of each unit, because the game server
// expects this. For example, "é" is 0x00e9 in UTF-16, and becomes the byte 0xe9.
std::string lowBytesOfUtf16(std::string_view text) {
    std::string bytes;
    for (const char16_t unit : rt::utf8::toUtf16(text)) bytes += char(unit & 0xff);
    return bytes;
}

} // namespace

// Encodes the text as Base64 for the game server. Base64 writes any bytes with 64 harmless characters. Each group of three bytes
// becomes four characters.
std::string Base64::Encode(std::string_view text) {
    // The game server expects one byte for each character. This is only possible for characters up to U+00FF. So commands to the
    // game server contain escape sequences such as "\u0416" instead of all other characters.
    const std::string bytes = lowBytesOfUtf16(text);

    std::string encoded;
    int charactersInLine = 0;
    for (std::size_t start = 0; start < bytes.size(); start += 3) {
        const std::size_t byteCount = std::min<std::size_t>(3, bytes.size() - start);

        // Join the three bytes to one number with 24 bits. If the last group is shorter, zeros fill the missing bytes.
        std::uint32_t group = 0;
        for (std::size_t i = 0; i < 3; ++i) {
            const std::uint32_t byte = i < byteCount ? static_cast<unsigned char>(bytes[start + i]) : 0;
            group = group << 8 | byte;
        }

        // Split the number into four parts of six bits. Each part selects a character. If the last group is shorter, "=" replaces
        // the missing characters. For example, "A" becomes "QQ==", and "AB" becomes "QUI=".
        const std::size_t characterCount = byteCount + 1;
        for (std::size_t i = 0; i < 4; ++i) {
            const std::uint32_t sixBits = group >> (18 - 6 * i) & 63;
            encoded += i < characterCount ? alphabet[sixBits] : '=';
        }

        // Start a new line after 76 characters, but not after a short group, which is always the last.
        charactersInLine += 4;
        if (byteCount == 3 && charactersInLine == lineLength) {
            encoded += '\n';
            charactersInLine = 0;
        }
    }
    return encoded;
}

// Decodes a Base64 text from the game server. Each character contains six bits, and eight bits become a byte of the result.
std::string Base64::Decode(std::string_view text) {
    std::string bytes;
    std::uint32_t bits = 0; // the bits of all characters, one after the other; the oldest bits drop out
    int pendingBits = 0;    // number of bits that are decoded but not yet in `bytes`

    for (const char character : text) {
        const int value = characterValues[static_cast<unsigned char>(character)];
        if (value == invalidCharacter) continue; // for example a line feed or "="

        // Append the six bits of this character.
        bits = bits << 6 | std::uint32_t(value);
        pendingBits += 6;

        // As soon as there are eight bits, move them to the result.
        if (pendingBits < 8) continue;
        pendingBits -= 8;
        bytes += char(bits >> pendingBits & 0xff);
    }
    return bytes;
}

} // namespace hollyfen
