#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <iostream>

namespace {

constexpr int misuseExitCode = 2; // for wrong arguments
constexpr const char* usage =
    "hollyfen [--servers FILE] [--log] [NAME=VALUE...] [LINK]\n"
    "  --servers FILE  use the server settings in FILE, which has the format of data/servers.json. Without this option,\n"
    "                  the game uses the file that is named in the environment variable HOLLYFEN_SERVERS, if any\n"
    "  --log           also print the log to the terminal\n"
    "  NAME=VALUE      set a start parameter, such as network=okm\n"
    "  LINK            open a link to the game, such as a gift link\n";

// Returns true if the argument is a start parameter (NAME=VALUE) or a link.
bool isKnownArgument(const std::string& argument) {
    return !argument.starts_with('-') && argument.find_first_of("=:") != argument.npos;
}

} // namespace

// Starts the game, and runs it until the player closes it.
int main(int argc, char** argv) {
    rt::App::Options options;
    options.title = "Hollyfen";
    options.storageFolder = rt::userDataFolder("hollyfen");
    options.icon = "icon.png";
    options.arguments.assign(argv + 1, argv + argc);

    // Handle the options --help, --log and --servers, and remove them from the list of arguments.
    if (std::erase(options.arguments, "--help") > 0) {
        std::cout << usage;
        return 0;
    }
    hollyfen::Log::writesToTerminal = std::erase(options.arguments, "--log") > 0;
    try {
        hollyfen::ServerConfig::useSettingsFileFromOptions(options.arguments);
    } catch (const std::runtime_error& failure) {
        std::cerr << failure.what() << '\n';
        return misuseExitCode;
    }

    // Now the list must contain only start parameters and links. The game reads them later.
    if (const auto unknown = std::ranges::find_if_not(options.arguments, isKnownArgument); unknown != options.arguments.end()) {
        std::cerr << "Unknown argument \"" << *unknown << "\". Use --help to list all arguments.\n";
        return misuseExitCode;
    }

    // Open the window. If the game is already running, start() only sends the arguments to the running game and returns false.
    // This is no error, so the exit code is 0.
    if (!rt::app().start(options)) return rt::app().hasSentArgumentsToRunningGame() ? 0 : 1;

    // Show the first screen of the game, which later opens all other screens. Then run the game until it ends.
    rt::stage().overlay().add(rt::make<hollyfen::PrePreloaderMobile>());
    const int code = rt::app().run();

    // Do not return from main(), because this would destroy static objects in an unsafe order.
    rt::shutDown();
    rt::endProcess(code);
}
