#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// The form of the game server's texts: a line feed after every 76 characters, also after the last full line.
class Base64 {
public:
    // One byte for each character: what lies above 255 loses its high bits. So JSON is written with escapes before it comes here.
    static std::string Encode(std::string_view text);
    // The bytes; whatever is no character of the alphabet is skipped, "=" too.
    static std::string Decode(std::string_view text);
};

} // namespace hollyfen
