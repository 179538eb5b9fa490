#include "app/PrePreloaderMobile.h"
#include "assets/Deployment.h"
#include "drive/Console.h"
#include "runtime/app/Process.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <unistd.h>

namespace {

constexpr const char* failed = "DRIVE_FAILED"; // environment variable that is set if a command failed before the restart

// Reads without a buffer, so that the commands after "quit" and "kill" are left for the next process.
bool readLine(std::string& line) {
    line.clear();
    char next = 0;
    while (read(STDIN_FILENO, &next, 1) == 1) {
        if (next == '\n') return true;
        line += next;
    }
    return !line.empty();
}

// True for "quit" and "kill", also with spaces before them or a carriage return after them.
bool asksToBeginAnew(const std::string& line) {
    std::string word;
    std::istringstream(line) >> word;
    return word == "quit" || word == "kill";
}

// Replaces the whole process, so that nothing of the old game survives and a killed game cannot clean up.
[[noreturn]] void beginAnew(const drive::Driver& driver, bool allDone) {
    if (!allDone) setenv(failed, "1", 1);
    const auto& options = driver.options;
    std::vector<std::string> arguments{"drive",
                                       fmt::format("seed {}", options.seed),
                                       "lang " + driver.devices.facts->languageCode,
                                       "storage " + options.storage,
                                       fmt::format("screen {} {} {}", options.width, options.height, options.dpi),
                                       driver.network == rt::Network::Off ? "net off" : "net loopback",
                                       fmt::format("clock ={}", rt::wallClock())};
    for (std::string& command : drive::handOverWorld(driver)) arguments.push_back(std::move(command));
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    execv("/proc/self/exe", pointers.data());
    std::perror("drive");
    std::_Exit(1);
}

} // namespace

// Reads commands from standard input. Commands that set up the game may also be given as arguments, one command per argument.
int main(int count, char** arguments) {
    drive::Driver driver;
    driver.game = [] { rt::stage().above().add(rt::make<hollyfen::PrePreloaderMobile>()); };
    // By default, a run has its own storage folder and never touches the player's folder. After a restart, the game finds its
    // folder again, because the process id stays the same.
    const std::string ownFolder = std::filesystem::temp_directory_path() / ("drive-" + std::to_string(getpid()));
    driver.options.storage = ownFolder;

    drive::Console console(driver,
                           {drive::runtimeCommands(), drive::gameCommands(), drive::playerCommands(), drive::worldCommands()});
    try {
        std::vector<std::string> given(arguments + 1, arguments + count);
        if (std::ranges::find(given, "--help") != given.end()) {
            std::cout << "drive [--servers FILE] [COMMAND...]\nCommands, which can also be given on standard input:\n"
                      << console.answer("help");
            return 0;
        }
        hollyfen::Deployment::choose(given);
        for (const std::string& command : given) console.answer(command);
    } catch (const std::runtime_error& refusal) {
        std::cerr << refusal.what() << '\n';
        return 2;
    }
    bool allDone = !std::getenv(failed);
    for (std::string line; readLine(line);) {
        const bool ran = driver.started(), done = console.obey(line);
        allDone = allDone && done;
        if (done && (asksToBeginAnew(line) || (ran && !driver.started()))) beginAnew(driver, allDone);
    }
    driver.quit();
    std::filesystem::remove_all(ownFolder);
    rt::endProcess(allDone ? 0 : 1);
}
