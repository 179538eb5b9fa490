#include "runtime/data/Utf8.h"

#include <glib.h>
#include <utility>

namespace rt::utf8 {

namespace {

constexpr char32_t replacementCharacter = 0xFFFD;

// Reads the character at the position `at` and moves `at` to the next character. Returns U+FFFD if the bytes are invalid.
char32_t nextCharacter(std::string_view text, std::size_t& at) {
    const auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
    const unsigned lead = byte(at++);
    if (lead < 0x80) return lead;
    const int more = lead >= 0xC2 && lead < 0xE0 ? 1 : lead >= 0xE0 && lead < 0xF0 ? 2 : lead >= 0xF0 && lead < 0xF5 ? 3 : 0;
    if (more == 0) return replacementCharacter;
    // The range of the second byte excludes overlong forms, surrogates and numbers above U+10FFFF.
    const unsigned low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    const unsigned high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    if (byte(at) < low || byte(at) > high) return replacementCharacter;
    char32_t character = lead & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        if ((byte(at) & 0xC0) != 0x80) return replacementCharacter;
        character = character << 6 | (byte(at++) & 0x3F);
    }
    return character;
}

void appendCharacter(std::string& text, char32_t c) {
    if (c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) c = replacementCharacter;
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
    for (std::size_t at = 0; at < text.size();) appendCharacter(result, change(nextCharacter(text, at)));
    return result;
}

} // namespace

std::vector<char32_t> decode(std::string_view text) {
    std::vector<char32_t> characters;
    characters.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) characters.push_back(nextCharacter(text, at));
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
    for (std::size_t at = 0; at < text.size(); ++count) nextCharacter(text, at);
    return count;
}

std::string substring(std::string_view text, std::size_t from, std::size_t count) {
    std::size_t start = 0;
    for (; from > 0 && start < text.size(); --from) nextCharacter(text, start);
    std::size_t end = start;
    for (; count > 0 && end < text.size(); --count) nextCharacter(text, end);
    return std::string(text.substr(start, end - start));
}

std::string upper(std::string_view text) { return mapCharacters(text, g_unichar_toupper); }
std::string lower(std::string_view text) { return mapCharacters(text, g_unichar_tolower); }

bool lessUtf16(std::string_view a, std::string_view b) {
    // UTF-16 order differs from code point order in only one way: characters from U+10000 upwards come before U+E000 to U+FFFF.
    const auto order = [](char32_t c) { return std::pair(c < 0xE000 ? 0 : c >= 0x10000 ? 1 : 2, c); };
    std::size_t i = 0, j = 0;
    while (i < a.size() && j < b.size()) {
        const char32_t left = nextCharacter(a, i), right = nextCharacter(b, j);
        if (left != right) return order(left) < order(right);
    }
    return i >= a.size() && j < b.size();
}

} // namespace rt::utf8
