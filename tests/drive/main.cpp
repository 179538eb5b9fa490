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

constexpr const char* failed = "DRIVE_FAILED"; // before it began anew

// Unbuffered, so that the commands after "quit" and "kill" are left for the process that takes over.
bool readLine(std::string& line) {
    line.clear();
    char next = 0;
    while (read(STDIN_FILENO, &next, 1) == 1) {
        if (next == '\n') return true;
        line += next;
    }
    return !line.empty();
}

// Also behind blanks, or before the end that another system gives its lines.
bool asksToBeginAnew(const std::string& line) {
    std::string word;
    std::istringstream(line) >> word;
    return word == "quit" || word == "kill";
}

// The whole process is replaced: nothing of the old game can live on in the new one, and nothing is tidied up when it is killed.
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

// Commands come on standard input; those that set up the game may also be given as arguments, one each.
int main(int count, char** arguments) {
    drive::Driver driver;
    driver.game = [] { rt::stage().above().add(rt::make<hollyfen::PrePreloaderMobile>()); };
    // Without a folder of its own a run must not touch the player's; the number of the process stays when it begins anew.
    const std::string ownFolder = std::filesystem::temp_directory_path() / ("drive-" + std::to_string(getpid()));
    driver.options.storage = ownFolder;

    drive::Console console(driver,
                           {drive::runtimeCommands(), drive::gameCommands(), drive::playerCommands(), drive::worldCommands()});
    try {
        std::vector<std::string> given(arguments + 1, arguments + count);
        if (std::ranges::find(given, "--help") != given.end()) {
            std::cout << "drive [--servers FILE] [COMMAND...], and commands on standard input:\n" << console.answer("help");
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
