#include "drive/Console.h"
#include "drive/Gallery.h"
#include "drive/LevelCommands.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/store/DataStores.h"

#include <algorithm>
#include <deque>
#include <fmt/ranges.h>
#include <sstream>

namespace drive {
namespace {

// Returns the last lines of the log that contain `text`, up to `most` lines.
std::string lastLogLines(std::string_view text, std::size_t most) {
    hollyfen::Log::writeBufferToFile();
    std::istringstream log(hollyfen::Log::getLoggerData()["log"].text());
    std::deque<std::string> lines;
    for (std::string line; std::getline(log, line);) {
        if (line.find(text) != std::string::npos) lines.push_back(line);
        if (lines.size() > most) lines.pop_front();
    }
    std::string all;
    for (const std::string& line : lines) all += line + "\n";
    return all;
}

// Commands that play levels, print the log or stored data, or show the gallery.
constexpr Command commands[] = {
    {"store", "[NAME]", Availability::WhileRunning, "prints the stored record NAME; without NAME, lists all stored records",
     [](Driver&, Arguments& arguments) {
         const std::vector<std::string> names = rt::dataStores().names();
         if (!arguments.hasMore()) return fmt::format("{}\n", fmt::join(names, "\n"));
         const std::string name = arguments.expectLast(arguments.readText());
         if (std::ranges::find(names, name) == names.end()) throw ActionError("there is no stored record " + name);
         return rt::json::write(rt::dataStores().open(name), {.indent = 2});
     }},
    {"gallery", "[PAGE]", Availability::Always,
     "shows a page with widgets or effects in front of the game; without PAGE, lists all pages",
     [](Driver& driver, Arguments& arguments) { return openGallery(driver, arguments.expectLast(arguments.readText(""))); }},
    {"sent", "", Availability::WhileRunning, "prints the log lines about commands that the game has sent to its servers",
     [](Driver&, Arguments&) { return lastLogLines("sendCommand ::", 1000); }},
    {"log", "[LINES]", Availability::WhileRunning, "prints the last lines of the log",
     [](Driver&, Arguments& arguments) {
         return lastLogLines("", std::size_t(arguments.expectLast(arguments.readInteger(1, 1'000'000, 20))));
     }},
    {"level", "NUMBER|FILE.json", Availability::WhileRunning,
     "starts the level with this number, or the level that the file describes", startLevel},
    {"field", "[cells|grounds]", Availability::WhileRunning,
     "prints the code of each piece (0: no piece, -: no cell), or of each obstacle (cells) or ground", showField},
    {"moves", "", Availability::WhileRunning, "lists the possible moves", showMoves},
    {"swap", "COLUMN ROW right|down", Availability::WhileRunning, "swaps a piece with its neighbour on the right or below",
     makeMove},
    {"play", "[MOVES]", Availability::WhileRunning, "lets a simulated player make this many moves, or play until the level ends",
     playLevel},
    {"status", "", Availability::WhileRunning, "prints the remaining moves or seconds, the score and the targets", showStatus},
    {"trace", "on|off", Availability::Always, "prints every action, step and event of the level as it happens", traceLevel},
};

} // namespace

std::span<const Command> gameCommands() { return commands; }

} // namespace drive
