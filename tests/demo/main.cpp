#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "base/log/Log.h"
#include "play/Progress.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/data/Json.h"
#include "runtime/device/Desktop.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"
#include "server/ServerCommands.h"
#include "world/GameServer.h"
#include "world/Modules.h"

#include <filesystem>
#include <iostream>

// The program behind the command `./demo`. Runs the whole game in a window, with simulated servers, friends and store.
namespace {

using hollyfen::ServerCommands;
using rt::Value;

constexpr const char* worldFile = "world.json";
constexpr double worldUpdateInterval = 5000; // milliseconds
const world::Player player{.level = 20, .gold = 500, .friends = 36, .invitableFriends = 12};

constexpr const char* sales = R"({
  "coins": {"coins_pack_240": 60, "coins_pack_650": 200}, "coins_time": {"coins_pack_240": 7200, "coins_pack_650": 7200},
  "booster": [{"id_": 1, "booster_id": 3, "type": 1, "new_price": 79, "discount": 34, "date_to": 7200},
              {"id_": 2, "booster_id": 5, "type": 1, "new_price": 99, "discount": 32, "date_to": 7200}]})";

void fillNewWorld(world::World& outside) {
    hollyfen::storeGuestProgress(player.level, player.gold);
    hollyfen::storeLessonsSeen(player.id, player.level);
    world::addPlayer(outside, player); // create the account that the guest gets after a login
    // The player must have registered long ago, because new players get no special offers.
    world::account(outside, player.network, player.id)["user"].set("register", "2020-01-01 12:00:00");
    for (const char* sender : {"100001", "100004"})
        world::sendMail(outside, player.network, sender, player.id, ServerCommands::FRIEND_REQUEST_SEND_LIFE);
    for (const char* sender : {"100002", "100005", "100012"})
        world::sendMail(outside, player.network, sender, player.id, ServerCommands::FRIEND_REQUEST_LIFE);
    world::sendGift(outside, player.network, "100007", player.id, Value::record({{"seeds", 25}, {"booster_2", 1}}), 10);
    world::account(outside, player.network, "100003").set("jammed", true);
    outside.serverData("stock").set("settings", Value::record({{"miner", 1}}));
    for (const Value stock = world::parseJson(sales); const auto& [name, value] : stock.members())
        outside.serverData("stock").set(name, value);
    outside.serverData("wheel").set("action", Value::record({{"min_level", player.level}}));
}

// Simulates how friends answer the player's requests. A friend whom the player has asked for a life sends a life.
void letFriendsAnswer(world::World& outside) {
    const auto locked = outside.lock();
    Value sent = world::account(outside, player.network, player.id)["mail_out"];
    for (const Value& mail : std::exchange(sent.items(), {})) {
        const std::string reader = mail["to_user_id"].text();
        world::account(outside, player.network, reader)["mail_in"].clear();
        if (mail["request_id"].integer() == ServerCommands::FRIEND_REQUEST_LIFE)
            world::sendMail(outside, player.network, reader, player.id, ServerCommands::FRIEND_REQUEST_SEND_LIFE);
    }
}

void saveWorld(const world::World& outside) { rt::storage().write(worldFile, rt::json::write(outside.savedData())); }

} // namespace

int main(int count, char** arguments) {
    const bool fresh = count == 2 && std::string_view(arguments[1]) == "--fresh";
    if (count > 1 && !fresh) {
        std::cerr << "./demo [--fresh]\n  --fresh  delete the saved progress and start again\n";
        return 2;
    }
    hollyfen::Log::writesToTerminal = false;
    rt::App::Options options;
    options.title = "Hollyfen demo: all outside is make-believe";
    options.icon = "icon.png";
    options.storageFolder = std::filesystem::read_symlink("/proc/self/exe").parent_path().replace_filename("demo-player");
    if (fresh) std::filesystem::remove_all(options.storageFolder);

    rt::scripted::FakeDevice modules;
    rt::Device device = rt::device();
    device.info = rt::desktop::deviceInfo();
    device.systemServices = rt::desktop::systemServices();
    device.webView = rt::desktop::webView();
    device.notifications = rt::desktop::notifications();
    rt::replaceDevice(device);
    if (!rt::app().start(options)) return rt::app().hasSentArgumentsToRunningGame() ? 0 : 1;

    const Value saved = world::parseJson(rt::storage().read(worldFile).value_or(""));
    world::World outside(saved);
    if (!saved.isRecord()) fillNewWorld(outside);
    world::connectModules(outside, modules);
    hollyfen::ServerConfig::useSettings(outside.serverSettings());
    rt::timers().everyMilliseconds(worldUpdateInterval, rt::permanentCallbackOwner(), [&outside] {
        letFriendsAnswer(outside);
        outside.forgetRequests();
        saveWorld(outside);
    });

    rt::stage().overlay().add(rt::make<hollyfen::PrePreloaderMobile>());
    const int code = rt::app().run();
    saveWorld(outside);
    rt::shutDown();
    rt::endProcess(code);
}
