#include "drive/Console.h"

#include "assets/ServerConfig.h"
#include "play/Progress.h"
#include "runtime/data/Json.h"
#include "world/Modules.h"
#include "world/People.h"

#include <algorithm>
#include <filesystem>
#include <fmt/ranges.h>
#include <fstream>
#include <unistd.h>

// Commands for everything outside the game: the server settings, the simulated servers (the "world") and the simulated device
// modules, such as the store and push notifications.
namespace drive {
namespace {

using hollyfen::ServerConfig;
using rt::Value;

std::unique_ptr<world::World> simulatedWorld; // the simulated servers; created by the first command that needs them
bool usesSimulatedWorld = false;
std::vector<std::string>
    conditionCommands; // commands such as "world down", which are repeated after a restart of the test driver

world::World& getOrCreateWorld() {
    if (!simulatedWorld) simulatedWorld = std::make_unique<world::World>();
    return *simulatedWorld;
}

Value parseJson(const std::string& text) {
    if (const auto value = rt::json::parse(text)) return *value;
    throw ActionError("this is not valid JSON: " + text);
}

std::string readNetwork(Arguments& arguments) {
    const std::string name = arguments.readText();
    for (const char* code : {"fbm", "vkm", "okm", "mmm"})
        if (name == code || name + "m" == code) return code;
    throw ActionError("the social network must be fbm, vkm, okm or mmm");
}

std::string useServerSettings(Driver&, Arguments& arguments) {
    ServerConfig::useSettingsFile(arguments.readRest());
    usesSimulatedWorld = false;
    return {};
}

void useSimulatedWorld(Driver& driver) {
    world::connectModules(getOrCreateWorld(), driver.fakeDevice);
    ServerConfig::useSettings(getOrCreateWorld().serverSettings());
    usesSimulatedWorld = true;
}

std::string setCondition(const std::string& name, Arguments& arguments) {
    using world::Condition;
    constexpr std::pair<const char*, Condition::Kind> kinds[] = {{"up", Condition::Up},
                                                                 {"down", Condition::Down},
                                                                 {"late", Condition::Late},
                                                                 {"silent", Condition::Silent},
                                                                 {"cut", Condition::Truncated},
                                                                 {"nonsense", Condition::InvalidResponse},
                                                                 {"fault", Condition::ServerError},
                                                                 {"slip", Condition::WrongStatus}};
    const auto kind = std::ranges::find_if(kinds, [&](const auto& each) { return name == each.first; });
    if (kind == std::end(kinds))
        throw ActionError("expected on, up, down, late, silent, cut, nonsense, fault, slip, requests or state");
    const std::string seconds = kind->second == Condition::Late ? std::to_string(arguments.readNumber()) : "";
    const std::string peer = arguments.expectLast(arguments.readText(""));
    getOrCreateWorld().setServerCondition({kind->second, std::atof(seconds.c_str())}, peer);
    if (peer.empty()) conditionCommands.clear();
    conditionCommands.push_back(fmt::format("world {} {} {}", name, seconds, peer));
    return {};
}

// Arguments: a path in the simulated servers' data, such as "accounts/fbm/100000/user/life", and optionally a new value. Without
// a new value, returns the current value.
std::string showOrSetWorldState(Arguments& arguments) {
    const auto locked = getOrCreateWorld().lock();
    const std::vector<std::string> path = world::split(arguments.readText(""), '/');
    if (path.empty()) return rt::json::write(getOrCreateWorld().savedData()["state"], {.indent = 2});
    Value parent, value = getOrCreateWorld().serverData(path[0]);
    for (std::size_t i = 1; i < path.size(); ++i) {
        parent = value;
        value = parent[path[i]];
    }
    if (!arguments.hasMore()) return rt::json::write(value, {.indent = 2});
    if (!parent.isRecord()) throw ActionError("the simulated servers have no such record");
    parent.set(path.back(), parseJson(arguments.readRest()));
    return {};
}

std::string controlWorld(Driver& driver, Arguments& arguments) {
    const std::string what = arguments.readText();
    if (what == "state") return showOrSetWorldState(arguments);
    if (what == "requests") {
        std::string lines;
        for (const world::Request& request : getOrCreateWorld().requests(arguments.expectLast(arguments.readText(""))))
            lines += request.peer + " " + request.name + "\n";
        return lines;
    }
    if (what != "on") return setCondition(what, arguments);
    arguments.expectEnd();
    if (driver.isRunning()) throw ActionError("the game is already running");
    useSimulatedWorld(driver);
    return {};
}

std::string setAccount(Driver&, Arguments& arguments) {
    world::Player player;
    player.network = readNetwork(arguments);
    player.id = arguments.readText();
    player.friends = int(arguments.readInteger(0, 5000, player.friends));
    player.invitableFriends = player.friends / 2;
    player.level = int(arguments.readInteger(1, world::highestLevel(), player.level));
    player.gold = int(arguments.expectLast(arguments.readInteger(0, 1'000'000'000, player.gold)));
    world::addPlayer(getOrCreateWorld(), player);
    return {};
}

std::string prepareLoggedInPlayer(Driver& driver, Arguments& arguments) {
    const std::string network = arguments.expectLast(readNetwork(arguments));
    driver.preparations.push_back([network] {
        const std::string id = world::idOfNextPlayerToLogIn(getOrCreateWorld(), network);
        if (network == "fbm") world::openFacebookSession(getOrCreateWorld());
        hollyfen::storeLessonsSeen(id, world::account(getOrCreateWorld(), network, id)["user"]["level"].integer());
        hollyfen::storeLastNetwork(network);
    });
    return {};
}

// -- modules

constexpr std::pair<const char*, std::shared_ptr<rt::scripted::NativeModule> rt::scripted::FakeDevice::*> modules[] = {
    {"store", &rt::scripted::FakeDevice::billing},         {"billing", &rt::scripted::FakeDevice::billing},
    {"social", &rt::scripted::FakeDevice::socialNetwork},  {"facebook", &rt::scripted::FakeDevice::socialNetwork},
    {"services", &rt::scripted::FakeDevice::gameServices}, {"gameServices", &rt::scripted::FakeDevice::gameServices},
    {"referrer", &rt::scripted::FakeDevice::referrer},     {"attribution", &rt::scripted::FakeDevice::adAttribution}};

// A simulated device module, such as the store. Contains everything that the command `module` can show or change.
struct ModuleHandle {
    rt::EventDispatcher& events;
    bool& isPresent;   // true if the simulated device has the module, such as the store
    Value answers;     // results that the module's functions return; absent for push and local notifications
    std::string calls; // a list of the calls that the game has made
};

ModuleHandle findModule(const rt::scripted::FakeDevice& devices, const std::string& name) {
    const auto lines = [](const std::vector<std::string>& all) { return fmt::format("{}", fmt::join(all, "\n")); };
    if (name == "push")
        return {
            *devices.pushNotifications, devices.pushNotifications->isSupported, {}, lines(devices.pushNotifications->senderIds)};
    if (name == "web")
        return {*devices.webView, devices.webView->isSupported, devices.webView->playerAnswers,
                lines(devices.webView->visitedPages)};
    std::string calls;
    if (name == "notifications") {
        for (const auto& [id, notice] : devices.notifications->scheduled)
            calls += fmt::format("{} at {:.0f} \"{}\" \"{}\"\n", id, notice.time, notice.title, notice.message);
        return {*devices.notifications, devices.notifications->isSupported, {}, calls};
    }
    const auto found = std::ranges::find_if(modules, [&](const auto& each) { return name == each.first; });
    if (found == std::end(modules))
        throw ActionError("the module must be store, social, services, push, referrer, attribution, notifications or web");
    rt::scripted::NativeModule& module = *(devices.*found->second);
    for (const auto& [function, arguments] : module.calls)
        calls += function + (arguments.exists() ? " " + rt::json::write(arguments) : "") + "\n";
    return {module, module.isSupported, module.presetResults, calls};
}

std::string controlModule(Driver& driver, Arguments& arguments) {
    ModuleHandle module = findModule(driver.fakeDevice, arguments.readText());
    const std::string what = arguments.readText();
    if (what == "calls") return arguments.expectLast(module.calls);
    if (what == "on" || what == "off") {
        module.isPresent = arguments.expectLast(what == "on");
    } else if (what == "answer") {
        const std::string function = arguments.readText();
        if (!module.answers.isRecord()) throw ActionError("the answers of this module cannot be set");
        if (arguments.hasMore())
            module.answers.set(function, parseJson(arguments.readRest()));
        else
            module.answers.remove(function);
    } else if (what == "event") {
        const std::string type = arguments.readText();
        const Value data = arguments.hasMore() ? parseJson(arguments.readRest()) : Value();
        if (!driver.isRunning()) throw ActionError("start the game first");
        rt::timers().afterMilliseconds(0, &module.events, [&events = module.events, type, data] { events.dispatch(type, data); });
        rt::app().step();
    } else {
        throw ActionError("expected on, off, answer, event or calls");
    }
    return {};
}

// -- restart of the test driver, see worldRestoreCommands()

std::string restoreWorld(Driver& driver, Arguments& arguments) {
    const std::string file = arguments.readRest();
    const Value left = parseJson(readFile(file));
    std::filesystem::remove(file);
    if (left.has("world")) simulatedWorld = std::make_unique<world::World>(left["world"]);
    ServerConfig::useSettings(left["settings"]);
    if (left["in use"].boolean()) useSimulatedWorld(driver);
    return {};
}

constexpr Command commands[] = {
    {"servers", "FILE", Availability::BeforeStart,
     "uses the server settings in this file; missing settings come from data/servers.json", useServerSettings},
    {"world", "WHAT", Availability::Always,
     "controls the simulated servers; WHAT is one of these:\n"
     "    on                     uses the simulated servers (only before start)\n"
     "    down [SERVER]          makes one or all servers refuse to answer. Instead of down, you can also write silent, cut,\n"
     "                           nonsense, fault or slip, see tests/world/World.h\n"
     "    late SECONDS [SERVER]  delays all responses by this game time\n"
     "    up [SERVER]            ends the failure or delay\n"
     "    requests [SERVER]      lists the requests that the servers have received\n"
     "    state [PATH [JSON]]    prints the servers' data with this path, such as accounts/fbm/100000, or replaces them by JSON",
     controlWorld},
    {"account", "NETWORK ID [FRIENDS [LEVEL [GOLD]]]", Availability::Always,
     "sets which player logs in to this social network next; creates the player if necessary", setAccount},
    {"login", "NETWORK", Availability::BeforeStart, "prepares a player who has already logged in to this social network",
     prepareLoggedInPlayer},
    {"module", "NAME WHAT", Availability::Always,
     "controls a simulated module of the device, such as store; WHAT is one of these:\n"
     "    on | off                adds the module to the device, or removes it\n"
     "    answer FUNCTION [JSON]  sets the result of this function; without JSON, restores the normal result\n"
     "    event TYPE [JSON]       sends an event from the module to the game\n"
     "    calls                   lists the calls that the game has made",
     controlModule},
    {"take-over", "FILE", Availability::BeforeStart, "only for the driver itself: restores its state after quit or kill",
     restoreWorld},
};

} // namespace

std::span<const Command> worldCommands() { return commands; }

std::vector<std::string> worldRestoreCommands(const Driver& driver) {
    Value left = Value::record({{"settings", ServerConfig::settings()}, {"in use", usesSimulatedWorld}});
    if (simulatedWorld) left.set("world", simulatedWorld->savedData());
    // mkstemp() creates a file that only this user can read. This is necessary, because the server settings may contain keys.
    std::string file = std::filesystem::temp_directory_path() / "drive-world-XXXXXX";
    close(mkstemp(file.data()));
    std::ofstream(file) << rt::json::write(left);

    std::vector<std::string> lines{"take-over " + file};
    lines.insert(lines.end(), conditionCommands.begin(), conditionCommands.end());
    for (const char* name : {"store", "social", "services", "push", "referrer", "attribution", "notifications", "web"}) {
        const ModuleHandle module = findModule(driver.fakeDevice, name);
        lines.push_back(fmt::format("module {} {}", name, module.isPresent ? "on" : "off"));
        for (const auto& [function, answer] : module.answers.members())
            lines.push_back(fmt::format("module {} answer {} {}", name, function, rt::json::write(answer)));
    }
    return lines;
}

} // namespace drive
