#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Base64 as the game server expects it, with a line feed after every 76 characters.
class Base64 {
public:
    // Encodes only the low byte of each UTF-16 code unit. Before you encode JSON, escape its non-ASCII characters.
    static std::string Encode(std::string_view text);
    // Returns the decoded bytes. Skips "=" and all characters that do not occur in Base64.
    static std::string Decode(std::string_view text);
};

} // namespace hollyfen
