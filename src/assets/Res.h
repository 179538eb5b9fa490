#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// What ships inside the application. The launcher fills the texts before anything reads them, and they live for the whole run.
class Res {
public:
    struct Item {
        enum class Kind { Layout, Sound, Data } kind;
        std::string name; // for rt::loadLayout, rt::sound() or, as a path, rt::bundle()
    };

    static inline std::string levels, locations, boosters, seed_packs, mob_urls; // JSON
    static inline std::map<std::string, std::string> langData;                   // language code to XML

    static rt::Value getLevels(); // parsed anew by every call
    // An item by the name that the game calls it. Throws when there is none: some callers have another in its place.
    static Item get(const std::string& name);
};

} // namespace hollyfen
