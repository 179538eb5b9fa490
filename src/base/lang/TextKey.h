#pragma once

#include <cstddef>

namespace hollyfen {

// Marks the key of a text that reaches `LangManager` later, from a table or through a parameter: "life_sent"_text. The test of
// names finds it by this mark, and takes a text that it finds nowhere for unused.
constexpr const char* operator""_text(const char* key, std::size_t) { return key; }

} // namespace hollyfen
