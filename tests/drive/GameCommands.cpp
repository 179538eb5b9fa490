#include "drive/Console.h"

#include "data/Json.h"
#include "store/Stores.h"

namespace drive {
namespace {

// Commands that know the game: levels and their field, its log, what it sent and stored.
constexpr Command commands[] = {
    {"store", "[NAME]", When::Running, "a stored record, or the names of all", [](Driver&, Words& words) {
         std::string lines;
         if (words.left()) return rt::json::write(rt::stores().open(words.text()), {.indent = 2});
         for (const std::string& name : rt::stores().names()) lines += name + "\n";
         return lines;
     }},
};

} // namespace

std::span<const Command> gameCommands() { return commands; }

} // namespace drive
