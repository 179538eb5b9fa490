#include "drive/Console.h"

#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <cmath>
#include <limits>

namespace drive {
namespace {

constexpr int largestScreen = 8192; // pixels a side

rt::Network networkNamed(const std::string& name) {
    if (name == "off") return rt::Network::Off;
    if (name == "loopback") return rt::Network::Loopback;
    throw Refusal("the network is off or loopback");
}

std::string setClock(Driver&, Words& words) {
    constexpr double latest = 4e9; // the game counts its seconds in 32 bits
    if (words.left()) {
        const std::string word = words.last(words.text());
        if (word.find_first_of("+-=") != 0) throw Refusal("the clock takes +SECONDS, -SECONDS or =SECONDS");
        const double seconds = Words({word.substr(1)}).number();
        const double time = word[0] == '=' ? seconds : rt::wallClock() + (word[0] == '+' ? seconds : -seconds);
        if (time < 0 || time > latest) throw Refusal("no clock shows such a time");
        rt::setWallClock(time);
        return {};
    }
    return fmt::format("{:.0f}", std::floor(rt::wallClock()));
}

constexpr Command commands[] = {
    {"seed", "N", When::BeforeStart, "chance grows from it",
     [](Driver& driver, Words& words) {
         driver.options.seed = std::uint64_t(words.last(words.whole(1, std::numeric_limits<std::int64_t>::max())));
         return std::string();
     }},
    {"lang", "xx", When::BeforeStart, "the language of the device",
     [](Driver& driver, Words& words) {
         driver.devices.facts->languageCode = words.last(words.text());
         return std::string();
     }},
    {"storage", "DIR", When::BeforeStart, "where the player's data lies",
     [](Driver& driver, Words& words) {
         driver.options.storage = words.rest();
         return std::string();
     }},
    {"screen", "W H [dpi]", When::Always, "turns or resizes the screen; without a density the device stays as large as it is",
     [](Driver& driver, Words& words) {
         const int width = int(words.whole(1, largestScreen)), height = int(words.whole(1, largestScreen));
         const double dpi = words.last(words.number(0));
         const rt::devices::Screen& size = driver.devices.facts->size;
         const double kept = size.dpi * std::min(width, height) / std::min(size.width, size.height);
         driver.resize(width, height, dpi > 0 ? dpi : kept);
         return std::string();
     }},
    {"net", "off|loopback", When::Always, "loses the network, or reaches files and this machine",
     [](Driver& driver, Words& words) {
         driver.setNetwork(networkNamed(words.last(words.text())));
         return std::string();
     }},
    {"lose-context", "", When::Running, "the graphics context goes and comes back",
     [](Driver&, Words&) {
         rt::app().loseContext();
         return std::string();
     }},
    {"answer", "BUTTON", When::Running, "answers the alert, by the button's text or number",
     [](Driver& driver, Words& words) {
         driver.answerAlert(words.rest());
         return std::string();
     }},
    {"start", "[ARGUMENTS]", When::BeforeStart, "starts the game, as a link or a command line would",
     [](Driver& driver, Words& words) {
         driver.options.arguments.clear();
         while (words.left()) driver.options.arguments.push_back(words.text());
         driver.start();
         return std::string();
     }},
    {"quit", "", When::Always, "closes the window; start begins anew with what was saved",
     [](Driver& driver, Words&) {
         driver.quit();
         return std::string();
     }},
    {"kill", "", When::Always, "ends the game without a word; start begins anew", [](Driver&, Words&) { return std::string(); }},
    {"background", "", When::Running, "another app comes to the front",
     [](Driver& driver, Words&) {
         driver.background();
         return std::string();
     }},
    {"foreground", "", When::Running, "the game comes back",
     [](Driver& driver, Words&) {
         driver.foreground();
         return std::string();
     }},
    {"sleep", "SECONDS", When::Running, "the device sleeps with the game in front",
     [](Driver&, Words& words) {
         rt::app().step(false, rt::ticks(words.last(words.number())));
         return std::string();
     }},
    {"run", "SECONDS", When::Running, "lets game time pass",
     [](Driver& driver, Words& words) {
         driver.run(words.last(words.number()));
         return std::string();
     }},
    {"wait", "SECONDS", When::Running, "lets real time and game time pass together, for slow servers",
     [](Driver& driver, Words& words) {
         driver.wait(words.last(words.number()));
         return std::string();
     }},
    {"clock", "[+N|-N|=N]", When::Always, "moves or sets the wall clock by seconds, or tells it", setClock},
    {"invoke", "TEXT", When::Running, "opens the running game by a link",
     [](Driver&, Words& words) {
         rt::app().invoke({words.rest()});
         rt::app().step();
         return std::string();
     }},
    {"tap", "PLACE", When::Running, "a place is X Y or a path of names",
     [](Driver& driver, Words& words) {
         driver.tap(words.last(words.point(driver)));
         return std::string();
     }},
    {"press", "NAME", When::Running, "taps a thing that a player can reach",
     [](Driver& driver, Words& words) {
         const std::string name = words.text();
         if (words.left()) { // "X Y", as `buttons` lists what has no name
             Words place({name, words.last(words.text())});
             driver.tap(place.last(place.point(driver)));
         } else {
             driver.tap(driver.at(name));
         }
         return std::string();
     }},
    {"swipe", "PLACE PLACE [SECONDS]", When::Running, "moves a finger",
     [](Driver& driver, Words& words) {
         const rt::Point from = words.point(driver), to = words.point(driver);
         driver.swipe(from, to, words.last(words.number(0.2)));
         return std::string();
     }},
    {"hold", "PLACE", When::Running, "puts a finger down",
     [](Driver& driver, Words& words) {
         driver.hold(words.last(words.point(driver)));
         return std::string();
     }},
    {"release", "PLACE", When::Running, "takes it up",
     [](Driver& driver, Words& words) {
         const rt::Point place = words.last(words.point(driver));
         if (!rt::stage().touching()) throw Refusal("no finger is down");
         driver.release(place);
         return std::string();
     }},
    {"pinch", "PLACE FACTOR", When::Running, "two fingers part or meet",
     [](Driver& driver, Words& words) {
         const rt::Point centre = words.point(driver);
         driver.pinch(centre, words.last(words.number()));
         return std::string();
     }},
    {"key", "back|menu", When::Running, "a key of the device",
     [](Driver& driver, Words& words) {
         driver.key(words.last(words.text()));
         return std::string();
     }},
    {"tree", "[NAME]", When::Running, "the display tree, with places on the screen",
     [](Driver& driver, Words& words) { return driver.tree(words.last(words.text(""))); }},
    {"texts", "", When::Running, "every visible text with its place", [](Driver& driver, Words&) { return driver.texts(); }},
    {"shot", "FILE.png", When::Running, "what the player sees now",
     [](Driver& driver, Words& words) {
         driver.shot(words.rest());
         return std::string();
     }},
};

} // namespace

std::span<const Command> runtimeCommands() { return commands; }

} // namespace drive
