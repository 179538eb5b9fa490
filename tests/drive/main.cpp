#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "drive/Console.h"
#include "runtime/app/Process.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <unistd.h>

namespace {

// This environment variable tells the restarted test driver that an earlier command has failed.
constexpr const char* failureVariable = "DRIVE_FAILED";

// Reads a line byte by byte. std::getline() would also read the next commands, which would be lost when the test driver restarts
// itself.
bool readLine(std::string& line) {
    line.clear();
    char next = 0;
    while (read(STDIN_FILENO, &next, 1) == 1) {
        if (next == '\n') return true;
        line += next;
    }
    return !line.empty();
}

// Returns true if the command is "quit" or "kill". Ignores spaces before the command and a carriage return after it.
bool isRestartCommand(const std::string& line) {
    std::string word;
    std::istringstream(line) >> word;
    return word == "quit" || word == "kill";
}

// Restarts the test driver in the same process, to reset the game's global state. Does not run destructors, because they could
// save the player's progress. After the driver's command "kill", which simulates a crash of the game, nothing may be saved.
[[noreturn]] void restartDriver(const drive::Driver& driver, bool allDone) {
    if (!allDone) setenv(failureVariable, "1", 1);
    const auto& options = driver.options;
    std::vector<std::string> arguments{"drive",
                                       fmt::format("seed {}", options.seed),
                                       "lang " + driver.fakeDevice.info->languageCode,
                                       "storage " + options.storageFolder,
                                       fmt::format("screen {} {} {}", options.width, options.height, options.dpi),
                                       driver.network == rt::NetworkAccess::Off ? "net off" : "net loopback",
                                       fmt::format("clock ={}", rt::wallClock())};
    for (std::string& command : drive::worldRestoreCommands(driver)) arguments.push_back(std::move(command));
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    execv("/proc/self/exe", pointers.data());
    std::perror("drive");
    std::_Exit(1);
}

} // namespace

// The test driver. Plays the game by commands from standard input. The option --help lists all commands.
int main(int count, char** arguments) {
    drive::Driver driver;
    driver.addGame = [] { rt::stage().overlay().add(rt::make<hollyfen::PrePreloaderMobile>()); };
    // Do not use the real game's storage folder, because it contains saved progress. The name of the driver's own folder contains
    // the process id. The commands "quit" and "kill" restart the driver in the same process, so it uses the same folder again.
    const std::string ownFolder = std::filesystem::temp_directory_path() / ("drive-" + std::to_string(getpid()));
    driver.options.storageFolder = ownFolder;

    drive::Console console(driver,
                           {drive::runtimeCommands(), drive::gameCommands(), drive::playerCommands(), drive::worldCommands()});
    try {
        std::vector<std::string> given(arguments + 1, arguments + count);
        if (std::ranges::find(given, "--help") != given.end()) {
            std::cout << "drive [--servers FILE] [COMMAND...]\n"
                         "Plays the game by commands from standard input, one command per line. Commands that prepare or start\n"
                         "the game can also be given as arguments, such as 'lang de'. These are all commands:\n\n"
                      << console.runCommand("help");
            return 0;
        }
        hollyfen::ServerConfig::useSettingsFileFromOptions(given);
        for (const std::string& command : given) console.runCommand(command);
    } catch (const std::runtime_error& refusal) {
        std::cerr << refusal.what() << '\n';
        return 2;
    }
    bool allDone = !std::getenv(failureVariable);
    for (std::string line; readLine(line);) {
        const bool ran = driver.isRunning(), done = console.execute(line);
        allDone = allDone && done;
        if (done && (isRestartCommand(line) || (ran && !driver.isRunning()))) restartDriver(driver, allDone);
    }
    driver.quit();
    std::filesystem::remove_all(ownFolder);
    rt::endProcess(allDone ? 0 : 1);
}
