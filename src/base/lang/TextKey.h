#pragma once

#include <cstddef>

namespace hollyfen {

// Marks the key of a text: "life_sent"_text. Use this mark if the key is in a table or a parameter, and not directly in a call of
// `LangManager`. A test searches the source code for the keys of all texts. Without the mark, the test reports the text as
// unused.
constexpr const char* operator""_text(const char* key, std::size_t) { return key; }

} // namespace hollyfen
