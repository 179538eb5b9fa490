#pragma once

#include <string>

namespace hollyfen {

// Russian names in Latin letters, for players who read another language.
class Translit {
public:
    static void init() {} // the table is part of the program
    static std::string convertFromRu(const std::string& name);
};

} // namespace hollyfen
