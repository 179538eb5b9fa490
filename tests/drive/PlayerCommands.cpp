#include "drive/Console.h"

#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "data/UserBoosters.h"
#include "map/MapLevel.h"
#include "play/Gallery.h"
#include "play/Progress.h"
#include "runtime/data/Json.h"
#include "runtime/store/DataStores.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/Dialog.h"
#include "world/People.h"

// Commands that show or change the player's progress, and commands that show or open windows.
namespace drive {
namespace {

using namespace hollyfen;

constexpr int maxGold = 1'000'000'000, defaultGold = 30;

std::string setProgress(Driver& driver, Arguments& arguments) {
    const int level = int(arguments.readInteger(1, world::highestLevel())),
              gold = int(arguments.expectLast(arguments.readInteger(0, maxGold, defaultGold)));
    driver.preparations.push_back([=] { storeGuestProgress(level, gold); });
    return {};
}

std::string replaceStoredRecord(Driver& driver, Arguments& arguments) {
    const std::string name = arguments.readText(), file = arguments.readRest();
    const rt::Value record = rt::json::parse(readFile(file)).value_or(rt::Value());
    if (!record.isRecord()) throw ActionError(file + " is not a JSON record");
    driver.preparations.push_back([=] {
        rt::Value store = rt::dataStores().open(name);
        store.clear();
        for (const auto& [member, value] : record.members()) store.set(member, value);
        rt::dataStores().flush();
    });
    return {};
}

std::string showPlayer(Driver&, Arguments&) {
    const User& player = Main::player;
    std::string lines = fmt::format("network {}\nid {}\nlevel {}\nlives {}\nmax_lives {}\ngold {}\nfriends {}\n",
                                    PellSocApi::network(), PellSocApi::network_user_id(), player.level(), player.life,
                                    player.max_life, player.coins(), FriendsManager::instance().appFriends().size());
    for (const rt::Value& item : UserBoosters::list().items())
        if (item["count"].integer() != 0) lines += fmt::format("item_{} {}\n", item["booster_id"].text(), item["count"].text());
    return lines;
}

std::string showWindows(Driver&, Arguments&) {
    constexpr const char* screens[] = {"menu", "map", "level", "mini-game"};
    if (!Main::instance || HollyfenLauncherMobile::isLoading()) return "screen loading";
    std::string lines = fmt::format("screen {}\n", screens[Display::getInstance().currentScreen()]);
    for (const auto& window : Dialog::createdDialogs()) lines += className(*window) + "\n";
    return WebBrowser::onScreen ? lines + "WebBrowser" : lines;
}

void listButtons(const Driver& driver, const rt::DisplayObject& object, std::string& lines) {
    if (!object.isVisible()) return;
    const auto* const level = dynamic_cast<const MapLevel*>(&object);
    if (dynamic_cast<const Button*>(&object) || (level && level->enabled))
        if (const std::string path = driver.pathTo(object); !path.empty()) lines += path + "\n";
    if (const auto* const sprite = dynamic_cast<const rt::Sprite*>(&object))
        for (const rt::DisplayObjectPtr& child : sprite->childList()) listButtons(driver, *child, lines);
}

std::string openWindow(Driver&, Arguments& arguments) {
    const std::string wanted = arguments.expectLast(arguments.readText(""));
    std::string names;
    for (const auto group :
         {gallery::levelWindows(), gallery::noticeWindows(), gallery::otherWindows(), gallery::miniGameWindows()})
        for (const gallery::Window& window : group) {
            names += fmt::format("{}\n", window.name);
            if (window.name != wanted) continue;
            for (const auto& shown : Dialog::DialogList(Dialog::createdDialogs())) shown->destruct();
            window.open();
            return {};
        }
    if (!wanted.empty()) throw ActionError("there is no window " + wanted);
    return names;
}

constexpr Command commands[] = {
    {"progress", "LEVEL [GOLD]", Availability::BeforeStart, "prepares a guest who has won all levels below LEVEL", setProgress},
    {"put", "NAME FILE.json", Availability::BeforeStart, "replaces the stored record NAME by the contents of a file",
     replaceStoredRecord},
    {"player", "", Availability::WhileRunning, "prints the player's social network, level, lives, gold and items", showPlayer},
    {"windows", "", Availability::WhileRunning, "prints the current screen and the classes of the open windows", showWindows},
    {"window", "[NAME]", Availability::WhileRunning, "closes all windows and opens this window; without NAME, lists all windows",
     openWindow},
    {"buttons", "", Availability::WhileRunning, "lists all buttons that the player can press now, for the command press",
     [](Driver& driver, Arguments&) {
         std::string lines;
         listButtons(driver, rt::stage(), lines);
         return lines;
     }},
};

} // namespace

std::span<const Command> playerCommands() { return commands; }

} // namespace drive
