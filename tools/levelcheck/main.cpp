#include "LevelCheck.h"
#include "LevelFeatureFinder.h"
#include "LevelFiles.h"
#include "LevelFilter.h"
#include "Sheet.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/data/Log.h"

#include <fmt/ranges.h>
#include <unistd.h>

using namespace levelcheck;

namespace {

constexpr const char* usage = "levelcheck [FILE|FOLDER] [LEVELS...] [--location N] [--table] [--sheet FILE.png]\n"
                              "Prints the mistakes in the levels of a file or folder (default: data/levels).\n"
                              "  LEVELS            check only these levels, such as 7 or 16-30\n"
                              "  --location N      check only the levels of location N\n"
                              "  --table           list the levels that contain each piece, obstacle and target\n"
                              "  --sheet FILE.png  draw a picture that shows the start of each level\n"
                              "data/levels/README.md explains the format of the levels.\n";

struct Task {
    std::string levelsPath = "data/levels", sheetFile;
    LevelFilter selection;
    bool printsTable = false;
};

// Converts the arguments of the command line to a task for this program. Throws an exception if an argument is wrong. main() then
// explains all arguments to the user.
Task readTask(const std::vector<std::string>& words) {
    Task task;
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (words[i] == "--table")
            task.printsTable = true;
        else if (words[i] == "--sheet")
            task.sheetFile = words.at(++i); // the next word is the name of the picture
        else if (task.selection.readArgument(words, i))
            continue; // the argument was a selection of levels
        else if (words[i].starts_with("-"))
            throw std::invalid_argument(words[i]);
        else
            task.levelsPath = words[i]; // a file or folder with levels
    }
    return task;
}

void printTable(const rt::Value& levels) {
    for (const LevelFeature& kind : findLevelFeatures(levels)) {
        const char* const warning = kind.levels.size() < LevelFeature::MIN_LEVELS ? " !" : "  ";
        fmt::print("{:32}{:4}{}  {}\n", kind.name, kind.levels.size(), warning, fmt::join(kind.levels, " "));
    }
}

// Starts the runtime, calls `useLevels`, and shuts the runtime down. The runtime is the part of the game that draws pictures and
// advances the time. It must run while levels are started or drawn.
void callWithGameRuntime(rt::Renderer::RenderMode mode, const std::function<void()>& useLevels) {
    // Set the options of the runtime.
    rt::App::Options options;
    options.renderMode = mode;
    options.wallClockFollowsGameTime = true; // the game's time advances only when this program calls step() or runFor()
    options.width = cardWidth, options.height = cardHeight;

    // Use a temporary folder, so that the saved progress of the player on this computer does not change.
    options.storageFolder = std::filesystem::temp_directory_path() / fmt::format("levelcheck-{}", getpid());

    // Play no sounds, open no window, and do not print the game's log.
    setenv("SDL_AUDIODRIVER", "none", 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    hollyfen::Log::writesToTerminal = false;

    // Start the runtime.
    if (!rt::app().start(options)) throw std::runtime_error("The game cannot start.");
    rt::log::setSink([](rt::log::LogLevel, const std::string&) {}); // discards the messages of the runtime

    // Start or draw the levels. Then shut down and clean up.
    useLevels();
    rt::shutDown();
    std::filesystem::remove_all(options.storageFolder);
}

void writeLevelOverview(const rt::Value& levels, const std::string& file) {
    callWithGameRuntime(rt::Renderer::RenderMode::Offscreen,
                        [&] { assetc::writeFile(std::filesystem::absolute(file), drawLevelOverview(levels).png()); });
}

// Starts each level, and returns the mistakes that only become visible then.
std::vector<Problem> startAndCheckLevels(const rt::Value& levels) {
    std::vector<Problem> problems;
    callWithGameRuntime(rt::Renderer::RenderMode::None, [&] { problems = checkLevelStarts(levels); });
    return problems;
}

} // namespace

// This program finds mistakes in the game's levels. Instead, it can also print a table or draw a picture of the levels. The text
// `usage` explains the arguments.
int main(int count, char** arguments) try {
    // Read the levels, and look for mistakes in their data.
    const Task task = readTask({arguments + 1, arguments + count});
    const rt::Value levels = task.selection.selectedLevels(assetc::readLevels(task.levelsPath));
    std::vector<Problem> problems = checkLevels(levels);

    if (task.printsTable) {
        printTable(levels);
    } else if (problems.empty()) { // levels with mistakes are neither drawn nor started
        const bool drawsSheet = !task.sheetFile.empty();
        if (drawsSheet)
            writeLevelOverview(levels, task.sheetFile);
        else
            problems = startAndCheckLevels(levels); // finds mistakes that only become visible when a level starts
    }

    // Print the mistakes. The exit code is 1 if there are any.
    for (const Problem& problem : problems) fmt::print("level {}, {}: {}\n", problem.level, problem.key, problem.text);
    rt::endProcess(problems.empty() ? 0 : 1);
} catch (const std::runtime_error& fault) {
    fmt::print(stderr, "{}\n", fault.what());
    rt::endProcess(2);
} catch (const std::logic_error&) { // the arguments are wrong
    fmt::print(stderr, "{}", usage);
    rt::endProcess(2);
}
