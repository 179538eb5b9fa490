#include "drive/Console.h"
#include "drive/Gallery.h"
#include "drive/LevelCommands.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/store/Stores.h"

#include <algorithm>
#include <deque>
#include <fmt/ranges.h>
#include <sstream>

namespace drive {
namespace {

// The last `most` log lines that contain the text.
std::string logged(std::string_view text, std::size_t most) {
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

// Commands that need the game's own code, for example to play levels, read the log or show stored data.
constexpr Command commands[] = {
    {"store", "[NAME]", When::Running, "prints a stored record, or the names of all records",
     [](Driver&, Words& words) {
         const std::vector<std::string> names = rt::stores().names();
         if (!words.left()) return fmt::format("{}\n", fmt::join(names, "\n"));
         const std::string name = words.last(words.text());
         if (std::ranges::find(names, name) == names.end()) throw Refusal("there is no store " + name);
         return rt::json::write(rt::stores().open(name), {.indent = 2});
     }},
    {"gallery", "[PAGE]", When::Always, "shows a page of widgets instead of the game; lists all pages if there is no argument",
     [](Driver& driver, Words& words) { return openGallery(driver, words.last(words.text(""))); }},
    {"sent", "", When::Running, "prints the commands sent to the game server, with network and player",
     [](Driver&, Words&) { return logged("sendCommand ::", 1000); }},
    {"log", "[LINES]", When::Running, "prints the last lines of the log",
     [](Driver&, Words& words) { return logged("", std::size_t(words.last(words.whole(1, 1'000'000, 20)))); }},
    {"level", "N|FILE.json", When::Running, "starts a level, given by its number or a file", startLevel},
    {"field", "[cells|grounds]", When::Running,
     "prints the prime codes of the pieces (0: none, -: no cell), or the codes of the cells or grounds", showField},
    {"moves", "", When::Running, "lists the possible moves", showMoves},
    {"swap", "COL ROW right|down", When::Running, "makes a move", makeMove},
    {"play", "[MOVES]", When::Running, "plays this number of moves automatically; by default, until the level ends", playLevel},
    {"status", "", When::Running, "prints the moves or time left, score, targets and end code", showStatus},
    {"trace", "on|off", When::Always, "prints every action, step and event of the level as it happens", traceLevel},
};

} // namespace

std::span<const Command> gameCommands() { return commands; }

} // namespace drive
