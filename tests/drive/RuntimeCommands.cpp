#include "drive/Console.h"

#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <cmath>
#include <limits>

namespace drive {
namespace {

constexpr int largestScreen = 8192; // pixels per side

rt::Network networkNamed(const std::string& name) {
    if (name == "off") return rt::Network::Off;
    if (name == "loopback") return rt::Network::Loopback;
    throw Refusal("the network must be off or loopback");
}

std::string setClock(Driver&, Arguments& arguments) {
    constexpr double latest = 4e9; // seconds since 1970; the game stores some times as 32-bit numbers
    if (arguments.left()) {
        const std::string word = arguments.last(arguments.text());
        if (word.find_first_of("+-=") != 0) throw Refusal("expected +SECONDS, -SECONDS or =SECONDS");
        const double seconds = Arguments({word.substr(1)}).number();
        const double time = word[0] == '=' ? seconds : rt::wallClock() + (word[0] == '+' ? seconds : -seconds);
        if (time < 0 || time > latest) throw Refusal("the time is out of range");
        rt::setWallClock(time);
        return {};
    }
    return fmt::format("{:.0f}", std::floor(rt::wallClock()));
}

constexpr Command commands[] = {
    {"seed", "N", When::BeforeStart, "sets the seed for all random numbers",
     [](Driver& driver, Arguments& arguments) {
         driver.options.seed = std::uint64_t(arguments.last(arguments.whole(1, std::numeric_limits<std::int64_t>::max())));
         return std::string();
     }},
    {"lang", "CODE", When::BeforeStart, "sets the device's language, for example de",
     [](Driver& driver, Arguments& arguments) {
         driver.devices.facts->languageCode = arguments.last(arguments.text());
         return std::string();
     }},
    {"storage", "FOLDER", When::BeforeStart, "sets the folder for the player's data",
     [](Driver& driver, Arguments& arguments) {
         driver.options.storage = arguments.rest();
         return std::string();
     }},
    {"screen", "WIDTH HEIGHT [DPI]", When::Always, "sets the size of the screen in pixels; without DPI, keeps its size in inches",
     [](Driver& driver, Arguments& arguments) {
         const int width = int(arguments.whole(1, largestScreen)), height = int(arguments.whole(1, largestScreen));
         const double dpi = arguments.last(arguments.number(0));
         const rt::devices::Screen& size = driver.devices.facts->size;
         const double kept = size.dpi * std::min(width, height) / std::min(size.width, size.height);
         driver.resize(width, height, dpi > 0 ? dpi : kept);
         return std::string();
     }},
    {"net", "off|loopback", When::Always, "turns off all connections, or all except connections to this machine",
     [](Driver& driver, Arguments& arguments) {
         driver.setNetwork(networkNamed(arguments.last(arguments.text())));
         return std::string();
     }},
    {"lose-context", "", When::Running, "replaces the graphics context, as a mobile device may do at any time",
     [](Driver&, Arguments&) {
         rt::app().loseContext();
         return std::string();
     }},
    {"answer", "BUTTON", When::Running, "presses the button with this text or number (from 0) in the open alert",
     [](Driver& driver, Arguments& arguments) {
         driver.answerAlert(arguments.rest());
         return std::string();
     }},
    {"start", "[ARGUMENTS]", When::BeforeStart, "starts the game with these command-line arguments, for example a link",
     [](Driver& driver, Arguments& arguments) {
         driver.options.arguments.clear();
         while (arguments.left()) driver.options.arguments.push_back(arguments.text());
         driver.start();
         return std::string();
     }},
    {"quit", "", When::Always, "closes the game; to start it again with its saved data, type start",
     [](Driver& driver, Arguments&) {
         driver.quit();
         return std::string();
     }},
    {"kill", "", When::Always, "like quit, but kills the game, so that it cannot save anything",
     [](Driver&, Arguments&) { return std::string(); }},
    {"background", "", When::Running, "moves the game to the background",
     [](Driver& driver, Arguments&) {
         driver.background();
         return std::string();
     }},
    {"foreground", "", When::Running, "brings the game back to the foreground",
     [](Driver& driver, Arguments&) {
         driver.foreground();
         return std::string();
     }},
    {"sleep", "SECONDS", When::Running, "simulates that the device sleeps while the game is in the foreground",
     [](Driver&, Arguments& arguments) {
         rt::app().step(false, rt::ticks(arguments.last(arguments.number())));
         return std::string();
     }},
    {"run", "SECONDS", When::Running, "advances the game by this time as fast as possible",
     [](Driver& driver, Arguments& arguments) {
         driver.run(arguments.last(arguments.number()));
         return std::string();
     }},
    {"wait", "SECONDS", When::Running, "advances the game in real time, also while requests are pending",
     [](Driver& driver, Arguments& arguments) {
         driver.wait(arguments.last(arguments.number()));
         return std::string();
     }},
    {"clock", "[+N|-N|=N]", When::Always,
     "changes the device's clock by N seconds, or sets it to N seconds since 1970; without an argument, prints the time",
     setClock},
    {"invoke", "TEXT", When::Running, "opens a link in the running game",
     [](Driver&, Arguments& arguments) {
         rt::app().invoke({arguments.rest()});
         rt::app().step();
         return std::string();
     }},
    {"tap", "PLACE", When::Running, "taps this place; a PLACE is X Y in pixels, or the path of an object",
     [](Driver& driver, Arguments& arguments) {
         driver.tap(arguments.last(arguments.point(driver)));
         return std::string();
     }},
    {"press", "BUTTON", When::Running, "presses this button; the command buttons lists all buttons",
     [](Driver& driver, Arguments& arguments) {
         const std::string name = arguments.text();
         // If a button has no name, the command `buttons` prints its position. So `press` also accepts a position, which consists
         // of two arguments.
         if (arguments.left()) {
             Arguments place({name, arguments.last(arguments.text())});
             driver.tap(place.last(place.point(driver)));
         } else {
             driver.tap(driver.at(name));
         }
         return std::string();
     }},
    {"swipe", "PLACE PLACE [SECONDS]", When::Running, "moves a finger from the first place to the second",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point from = arguments.point(driver), to = arguments.point(driver);
         driver.swipe(from, to, arguments.last(arguments.number(0.2)));
         return std::string();
     }},
    {"hold", "PLACE", When::Running, "puts a finger on the screen",
     [](Driver& driver, Arguments& arguments) {
         driver.hold(arguments.last(arguments.point(driver)));
         return std::string();
     }},
    {"release", "PLACE", When::Running, "lifts the finger at this place",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point place = arguments.last(arguments.point(driver));
         if (!rt::stage().touching()) throw Refusal("no finger is on the screen");
         driver.release(place);
         return std::string();
     }},
    {"pinch", "PLACE FACTOR", When::Running, "moves two fingers apart (FACTOR above 1) or together",
     [](Driver& driver, Arguments& arguments) {
         const rt::Point centre = arguments.point(driver);
         driver.pinch(centre, arguments.last(arguments.number()));
         return std::string();
     }},
    {"key", "back|menu", When::Running, "presses a key of the device",
     [](Driver& driver, Arguments& arguments) {
         driver.key(arguments.last(arguments.text()));
         return std::string();
     }},
    {"tree", "[PATH]", When::Running,
     "prints this object and all objects inside it, with their positions; without PATH, prints all objects",
     [](Driver& driver, Arguments& arguments) { return driver.tree(arguments.last(arguments.text(""))); }},
    {"texts", "", When::Running, "prints every visible text with its position",
     [](Driver& driver, Arguments&) { return driver.texts(); }},
    {"shot", "FILE.png", When::Running, "saves a screenshot",
     [](Driver& driver, Arguments& arguments) {
         driver.shot(arguments.rest());
         return std::string();
     }},
};

} // namespace

std::span<const Command> runtimeCommands() { return commands; }

} // namespace drive
