#pragma once

#include <cstddef>

namespace hollyfen {

// Marks the key of a text, as in "life_sent"_text. A test searches the code for the keys of all texts, and reports texts that are
// never used. It finds a key only if the key has this suffix or is passed directly to `LangManager`.
constexpr const char* operator""_text(const char* key, std::size_t) { return key; }

} // namespace hollyfen
