#pragma once

#include <string>
#include <string_view>
#include <vector>

// Functions for UTF-8 texts. Positions and lengths are numbers of characters, not bytes. Invalid bytes are read as U+FFFD.
namespace rt::utf8 {

std::vector<char32_t> decode(std::string_view text);
std::string encode(const std::vector<char32_t>& characters);
std::string encode(char32_t character);
std::size_t length(std::string_view text);
std::string substring(std::string_view text, std::size_t from, std::size_t count = std::string::npos);
std::string upper(std::string_view text);
std::string lower(std::string_view text);
std::u16string toUtf16(std::string_view text);
bool lessUtf16(std::string_view a, std::string_view b); // true if a comes before b in the order of UTF-16 code units

} // namespace rt::utf8
