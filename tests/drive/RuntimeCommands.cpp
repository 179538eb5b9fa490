#include "drive/Console.h"

#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <cmath>
#include <limits>

namespace drive {
namespace {

constexpr int maxScreenSide = 8192; // pixels

rt::NetworkAccess parseNetwork(const std::string& name) {
    if (name == "off") return rt::NetworkAccess::Off;
    if (name == "loopback") return rt::NetworkAccess::Loopback;
    throw ActionError("the network must be off or loopback");
}

std::string setClock(Driver&, Arguments& arguments) {
    constexpr double latest = 4e9; // seconds since 1970; the game stores some times as 32-bit numbers
    if (arguments.hasMore()) {
        const std::string word = arguments.expectLast(arguments.readText());
        if (word.find_first_of("+-=") != 0) throw ActionError("expected +SECONDS, -SECONDS or =SECONDS");
        const double seconds = Arguments({word.substr(1)}).readNumber();
        const double time = word[0] == '=' ? seconds : rt::wallClock() + (word[0] == '+' ? seconds : -seconds);
        if (time < 0 || time > latest) throw ActionError("the time is out of range");
        rt::setWallClock(time);
        return {};
    }
    return fmt::format("{:.0f}", std::floor(rt::wallClock()));
}

constexpr Command commands[] = {
    {"seed", "N", Availability::BeforeStart, "sets the seed for all random numbers",
     [](Driver& driver, Arguments& arguments) {
         driver.options.seed =
             std::uint64_t(arguments.expectLast(arguments.readInteger(1, std::numeric_limits<std::int64_t>::max())));
         return std::string();
     }},
    {"lang", "CODE", Availability::BeforeStart, "sets the device's language, for example de",
     [](Driver& driver, Arguments& arguments) {
         driver.fakeDevice.info->languageCode = arguments.expectLast(arguments.readText());
         return std::string();
     }},
    {"storage", "FOLDER", Availability::BeforeStart, "sets the folder for the player's data",
     [](Driver& driver, Arguments& arguments) {
         driver.options.storageFolder = arguments.readRest();
         return std::string();
     }},
    {"screen", "WIDTH HEIGHT [DPI]", Availability::Always,
     "sets the size of the screen in pixels; without DPI, keeps its size in inches",
     [](Driver& driver, Arguments& arguments) {
         const int width = int(arguments.readInteger(1, maxScreenSide)), height = int(arguments.readInteger(1, maxScreenSide));
         const double dpi = arguments.expectLast(arguments.readNumber(0));
         const rt::devices::Screen& size = driver.fakeDevice.info->screenSize;
         const double kept = size.dpi * std::min(width, height) / std::min(size.width, size.height);
         driver.resize(width, height, dpi > 0 ? dpi : kept);
         return std::string();
     }},
    {"net", "off|loopback", Availability::Always, "turns off all connections, or all except connections to this machine",
     [](Driver& driver, Arguments& arguments) {
         driver.setNetwork(parseNetwork(arguments.expectLast(arguments.readText())));
         return std::string();
     }},
    {"lose-context", "", Availability::WhileRunning, "replaces the graphics context, as a mobile device may do at any time",
     [](Driver&, Arguments&) {
         rt::app().recreateGraphicsContext();
         return std::string();
     }},
    {"answer", "BUTTON", Availability::WhileRunning, "presses the button with this text or number (from 0) in the open alert",
     [](Driver& driver, Arguments& arguments) {
         driver.answerAlert(arguments.readRest());
         return std::string();
     }},
    {"start", "[ARGUMENTS]", Availability::BeforeStart, "starts the game with these command-line arguments, for example a link",
     [](Driver& driver, Arguments& arguments) {
         driver.options.arguments.clear();
         while (arguments.hasMore()) driver.options.arguments.push_back(arguments.readText());
         driver.start();
         return std::string();
     }},
    {"quit", "", Availability::Always, "closes the game; to start it again with its saved data, type start",
     [](Driver& driver, Arguments&) {
         driver.quit();
         return std::string();
     }},
    {"kill", "", Availability::Always, "like quit, but kills the game, so that it cannot save anything",
     [](Driver&, Arguments&) { return std::string(); }},
    {"background", "", Availability::WhileRunning, "moves the game to the background",
     [](Driver& driver, Arguments&) {
         driver.sendToBackground();
         return std::string();
     }},
    {"foreground", "", Availability::WhileRunning, "brings the game back to the foreground",
     [](Driver& driver, Arguments&) {
         driver.bringToForeground();
         return std::string();
     }},
    {"sleep", "SECONDS", Availability::WhileRunning, "simulates that the device sleeps while the game is in the foreground",
     [](Driver&, Arguments& arguments) {
         rt::app().step(rt::ticks(arguments.expectLast(arguments.readNumber())));
         return std::string();
     }},
    {"run", "SECONDS", Availability::WhileRunning, "advances the game by this time as fast as possible",
     [](Driver& driver, Arguments& arguments) {
         driver.run(arguments.expectLast(arguments.readNumber()));
         return std::string();
     }},
    {"wait", "SECONDS", Availability::WhileRunning, "advances the game in real time, also while requests are pending",
     [](Driver& driver, Arguments& arguments) {
         driver.runInRealTime(arguments.expectLast(arguments.readNumber()));
         return std::string();
     }},
    {"clock", "[+N|-N|=N]", Availability::Always,
     "changes the device's clock by N seconds, or sets it to N seconds since 1970; without an argument, prints the time",
     setClock},
    {"invoke", "TEXT", Availability::WhileRunning, "opens a link in the running game",
     [](Driver&, Arguments& arguments) {
         rt::app().handleLaunch({arguments.readRest()});
         rt::app().step();
         return std::string();
     }},
    {"tap", "PLACE", Availability::WhileRunning, "taps this place; a PLACE is X Y in pixels, or the path of an object",
     [](Driver& driver, Arguments& arguments) {
         driver.tap(arguments.expectLast(arguments.readPoint(driver)));
         return std::string();
     }},
    {"press", "BUTTON", Availability::WhileRunning, "presses this button; the command buttons lists all buttons",
     [](Driver& driver, Arguments& arguments) {
         const std::string name = arguments.readText();
         // If a button has no name, the command `buttons` prints its position. So `press` also accepts a position, which consists
         // of two arguments.
         if (arguments.hasMore()) {
             Arguments place({name, arguments.expectLast(arguments.readText())});
             driver.tap(place.expectLast(place.readPoint(driver)));
         } else {
             driver.tap(driver.touchPoint(name));
         }
         return std::string();
     }},
    {"swipe", "PLACE PLACE [SECONDS]", Availability::WhileRunning, "moves a finger from the first place to the second",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point from = arguments.readPoint(driver), to = arguments.readPoint(driver);
         driver.swipe(from, to, arguments.expectLast(arguments.readNumber(0.2)));
         return std::string();
     }},
    {"hold", "PLACE", Availability::WhileRunning, "puts a finger on the screen",
     [](Driver& driver, Arguments& arguments) {
         driver.hold(arguments.expectLast(arguments.readPoint(driver)));
         return std::string();
     }},
    {"release", "PLACE", Availability::WhileRunning, "lifts the finger at this place",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point place = arguments.expectLast(arguments.readPoint(driver));
         if (!rt::stage().hasTouches()) throw ActionError("no finger is on the screen");
         driver.release(place);
         return std::string();
     }},
    {"pinch", "PLACE FACTOR", Availability::WhileRunning, "moves two fingers apart (FACTOR above 1) or together",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point centre = arguments.readPoint(driver);
         driver.pinch(centre, arguments.expectLast(arguments.readNumber()));
         return std::string();
     }},
    {"key", "back|menu", Availability::WhileRunning, "presses a key of the device",
     [](Driver& driver, Arguments& arguments) {
         driver.pressKey(arguments.expectLast(arguments.readText()));
         return std::string();
     }},
    {"tree", "[PATH]", Availability::WhileRunning,
     "prints this object and all objects inside it, with their positions; without PATH, prints all objects",
     [](Driver& driver, Arguments& arguments) { return driver.objectTree(arguments.expectLast(arguments.readText(""))); }},
    {"texts", "", Availability::WhileRunning, "prints every visible text with its position",
     [](Driver& driver, Arguments&) { return driver.visibleTexts(); }},
    {"shot", "FILE.png", Availability::WhileRunning, "saves a screenshot",
     [](Driver& driver, Arguments& arguments) {
         driver.saveScreenshot(arguments.readRest());
         return std::string();
     }},
};

} // namespace

std::span<const Command> runtimeCommands() { return commands; }

} // namespace drive
