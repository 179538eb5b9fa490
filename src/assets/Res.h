#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// Data that is shipped with the application. The launcher loads the texts before anything reads them. They are kept until the
// game ends.
class Res {
public:
    struct Item {
        enum class Kind { Layout, Sound, Data } kind;
        std::string name; // for rt::loadLayout() or rt::sound(), or a path in rt::bundle()
    };

    static inline std::string levels, locations, boosters, seed_packs, mob_urls; // JSON
    static inline std::map<std::string, std::string> langData;                   // language code to XML

    static rt::Value getLevels(); // parses the text at every call
    // Finds an item by its name. Throws if there is none; callers that can do without the item catch this.
    static Item get(const std::string& name);
};

} // namespace hollyfen
