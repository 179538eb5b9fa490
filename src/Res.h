#pragma once

#include "data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// The files that ship inside the application, as texts.
class Res {
public:
    static inline std::string levels, locations, boosters, seed_packs, mob_urls;
    static inline std::map<std::string, std::string> langData;

    static rt::Value getLevels(); // parsed anew by every call
};

} // namespace hollyfen
