#pragma once

#include <string>

namespace hollyfen {

// Web pages inside the game. Not built yet.
class WebBrowser {
public:
    static inline bool onScreen = false;
    static inline std::string checkURL; // what every address has to hold; "-": anything goes
    static void show(const std::string& = {}) {}
    static void close(bool = true, bool = false) {} // gives touches back; by the back key
};

} // namespace hollyfen
