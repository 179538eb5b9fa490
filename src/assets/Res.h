#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// The data files that are shipped with the game. The launcher reads the text files into the static members before anything else
// uses them.
class Res {
public:
    struct Resource {
        enum class Kind { Layout, Sound, Data } kind;
        std::string fileName; // name of a layout or a sound, or path of a data file in rt::programFiles()
    };

    static inline std::string levels, locations, boosters, seed_packs, mob_urls; // JSON texts
    static inline std::map<std::string, std::string> langData; // key: language code; value: content of the language's XML file

    static rt::Value getLevels(); // slow, because every call parses the text `levels` again
    // Finds a layout, a sound or a data file by its name. Throws a std::runtime_error if there is no such item.
    static Resource get(const std::string& name);
};

} // namespace hollyfen
