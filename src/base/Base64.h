#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Base64 as the game server expects it, with a line feed after every 76 characters.
class Base64 {
public:
    // Converts the text to UTF-16, and encodes only the low byte of each code unit. This damages characters above U+00FF. So
    // escape all non-ASCII characters in a JSON text before you encode it.
    static std::string Encode(std::string_view text);
    // Returns the decoded bytes. Skips "=" and all characters that do not occur in Base64.
    static std::string Decode(std::string_view text);
};

} // namespace hollyfen
