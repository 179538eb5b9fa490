#pragma once

#include <cstddef>

namespace hollyfen {

// Marks the key of a text that is not passed directly to `LangManager`: "life_sent"_text. Otherwise, a test reports the text as
// unused.
constexpr const char* operator""_text(const char* key, std::size_t) { return key; }

} // namespace hollyfen
