#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Base64 in the game server's format: a line feed follows every 76 characters, even at the end of the text.
class Base64 {
public:
    // Encodes only the low byte of each character. Escape all non-ASCII characters in JSON before you pass it.
    static std::string Encode(std::string_view text);
    // Returns the decoded bytes. Characters outside the Base64 alphabet are skipped, including "=".
    static std::string Decode(std::string_view text);
};

} // namespace hollyfen
