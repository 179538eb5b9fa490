#pragma once

#include <string>

namespace hollyfen {

// Writes Russian names in Latin letters if the game's language is not Russian.
class Translit {
public:
    static void init() {} // does nothing, because there is nothing to load
    static std::string convertFromRu(const std::string& name);
};

} // namespace hollyfen
