#include "LevelFiles.h"

#include "runtime/data/Json.h"

#include <cstdlib>
#include <fmt/format.h>
#include <map>

namespace assetc {

// Reads the levels of the game. `source` is a JSON file, or a folder with several JSON files. Throws a Fault if a file is
// invalid, or if two files contain the same level.
rt::Value readLevels(const fs::path& source) {
    std::map<int, rt::Value> byNumber; // sorted by the number of the level

    // Read one file after the other.
    for (const fs::path& file : fs::is_directory(source) ? filesBelow(source, ".json") : std::vector{source}) {
        std::string error = "this is not a JSON record of levels"; // parse() replaces this text if the JSON is invalid
        const rt::Value levels = rt::json::parse(readFile(file), &error).value_or(rt::Value());
        if (!levels.isRecord()) throw Fault(fmt::format("{}: {}", file.string(), error));

        // Add the levels of this file. The key of each level is its number, such as "16".
        for (const auto& [key, level] : levels.members()) {
            const int number = std::atoi(key.c_str());
            if (number < 1 || std::to_string(number) != key)
                throw Fault(fmt::format("{}: \"{}\" is not a level number", file.string(), key));
            // emplace() adds the level. It fails if there is already a level with this number.
            if (!byNumber.emplace(number, level).second)
                throw Fault(fmt::format("{}: level {} is also in another file", file.string(), number));
        }
    }

    // Put all levels into one record.
    rt::Value levels = rt::Value::record();
    for (const auto& [number, level] : byNumber) levels.set(std::to_string(number), level);
    return levels;
}

} // namespace assetc
