#pragma once

#include <cstddef>

namespace hollyfen {

// Marks a text key that is not passed to `LangManager` directly, but through a table or a parameter: "life_sent"_text. The test
// suite Names needs this mark to find the key. Without the mark, the suite reports the text as unused.
constexpr const char* operator""_text(const char* key, std::size_t) { return key; }

} // namespace hollyfen
