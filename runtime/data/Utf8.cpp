#include "runtime/data/Utf8.h"

#include <algorithm>
#include <glib.h>
#include <iterator>

namespace rt::utf8 {

namespace {

constexpr char32_t replacementCharacter = 0xFFFD;

// The characters that consist of several bytes, by their first byte. All bytes after the second one are from 0x80 to 0xBF.
struct CharacterFormat {
    unsigned minFirstByte, maxFirstByte;
    unsigned minSecondByte, maxSecondByte;
    int followingBytes;     // number of bytes after the first one
    unsigned characterBits; // the bits of the first byte that belong to the number of the character
};
constexpr CharacterFormat characterFormats[] = {
    {0xC2, 0xDF, 0x80, 0xBF, 1, 0x1F}, // U+0080 to U+07FF
    {0xE0, 0xE0, 0xA0, 0xBF, 2, 0x0F}, // U+0800 to U+0FFF
    {0xE1, 0xEC, 0x80, 0xBF, 2, 0x0F}, // U+1000 to U+CFFF
    {0xED, 0xED, 0x80, 0x9F, 2, 0x0F}, // U+D000 to U+D7FF
    {0xEE, 0xEF, 0x80, 0xBF, 2, 0x0F}, // U+E000 to U+FFFF
    {0xF0, 0xF0, 0x90, 0xBF, 3, 0x07}, // U+10000 to U+3FFFF
    {0xF1, 0xF3, 0x80, 0xBF, 3, 0x07}, // U+40000 to U+FFFFF
    {0xF4, 0xF4, 0x80, 0x8F, 3, 0x07}, // U+100000 to U+10FFFF
};

// Reads the character at `position` of a UTF-8 text, and moves `position` to the next character. A character consists of one to
// four bytes. If one of these bytes is invalid or missing, returns U+FFFD.
char32_t readCharacter(std::string_view text, std::size_t& position) {
    const auto byteAt = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
    const auto isBetween = [](unsigned byte, unsigned min, unsigned max) { return byte >= min && byte <= max; };

    // English letters and digits consist of a single byte.
    const unsigned first = byteAt(position++);
    if (first < 0x80) return first;

    // For all other characters, the first byte determines how many bytes follow, and which second bytes are valid.
    const auto* const format =
        std::ranges::find_if(characterFormats, [&](const auto& f) { return isBetween(first, f.minFirstByte, f.maxFirstByte); });
    if (format == std::end(characterFormats)) return replacementCharacter;

    // Put the character together. The first byte contains its highest bits, and each following byte contains 6 more bits. For
    // example, the bytes 0xC3 0xA9 are an "é": 0x03 << 6 | 0x29 is 0xE9, the number of this character.
    char32_t character = first & format->characterBits;
    for (int i = 0; i < format->followingBytes; ++i) {
        const unsigned byte = byteAt(position);
        const bool isValid = i == 0 ? isBetween(byte, format->minSecondByte, format->maxSecondByte) : isBetween(byte, 0x80, 0xBF);
        if (!isValid) return replacementCharacter; // the next character begins at the invalid byte
        character = character << 6 | (byte & 0x3F);
        ++position;
    }
    return character;
}

// Moves `position` forward by `count` characters, at most to the end of the text.
void skipCharacters(std::string_view text, std::size_t& position, std::size_t count) {
    for (std::size_t i = 0; i < count && position < text.size(); ++i) readCharacter(text, position);
}

// Appends a character to a UTF-8 text, as one to four bytes. Appends U+FFFD if the character is invalid.
void appendCharacter(std::string& text, char32_t c) {
    const bool isSurrogate = c >= 0xD800 && c < 0xE000; // only allowed in UTF-16
    if (c > 0x10FFFF || isSurrogate) c = replacementCharacter;

    // The first byte begins with 0xC0, 0xE0 or 0xF0, which means that one, two or three bytes follow. Each following byte begins
    // with 0x80 and contains 6 bits of the character.
    if (c < 0x80) {
        text += char(c);
    } else if (c < 0x800) {
        text += {char(0xC0 | c >> 6), char(0x80 | (c & 0x3F))};
    } else if (c < 0x10000) {
        text += {char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F))};
    } else {
        text += {char(0xF0 | c >> 18), char(0x80 | (c >> 12 & 0x3F)), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F))};
    }
}

std::string mapCharacters(std::string_view text, gunichar (*change)(gunichar)) {
    std::string result;
    result.reserve(text.size());
    std::size_t position = 0;
    while (position < text.size()) appendCharacter(result, change(readCharacter(text, position)));
    return result;
}

} // namespace

std::vector<char32_t> decode(std::string_view text) {
    std::vector<char32_t> characters;
    characters.reserve(text.size());
    std::size_t position = 0;
    while (position < text.size()) characters.push_back(readCharacter(text, position));
    return characters;
}

std::string encode(const std::vector<char32_t>& characters) {
    std::string text;
    text.reserve(characters.size());
    for (const char32_t character : characters) appendCharacter(text, character);
    return text;
}

std::string encode(char32_t character) {
    std::string text;
    appendCharacter(text, character);
    return text;
}

std::size_t length(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t position = 0; position < text.size(); ++count) readCharacter(text, position);
    return count;
}

std::string substring(std::string_view text, std::size_t from, std::size_t count) {
    std::size_t start = 0;
    skipCharacters(text, start, from);
    std::size_t end = start;
    skipCharacters(text, end, count);
    return std::string(text.substr(start, end - start));
}

std::string upper(std::string_view text) { return mapCharacters(text, g_unichar_toupper); }
std::string lower(std::string_view text) { return mapCharacters(text, g_unichar_tolower); }

// Converts a UTF-8 text to UTF-16. UTF-16 stores a character above U+FFFF as two numbers, which contain 10 bits each.
std::u16string toUtf16(std::string_view text) {
    std::u16string result;
    for (std::size_t position = 0; position < text.size();) {
        const char32_t character = readCharacter(text, position);
        if (character <= 0xFFFF) {
            result += char16_t(character);
        } else {
            const char32_t bits = character - 0x10000;
            result += {char16_t(0xD800 + (bits >> 10)), char16_t(0xDC00 + (bits & 0x3FF))};
        }
    }
    return result;
}

// Returns true if `a` comes before `b` when texts are sorted by their UTF-16 code units. Some servers sort texts in this order.
// The texts `a` and `b` themselves are in UTF-8.
bool lessUtf16(std::string_view a, std::string_view b) { return toUtf16(a) < toUtf16(b); }

} // namespace rt::utf8
