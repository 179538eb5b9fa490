#include "monkey/Environment.h"

#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "base/lang/LangManager.h"
#include "play/PlayedLevel.h"
#include "play/Progress.h"
#include "runtime/display/Stage.h"
#include "server/ServerCommands.h"
#include "world/GameServer.h"
#include "world/Modules.h"
#include "world/SaveServer.h"
#include "world/Shop.h"

#include <algorithm>

namespace monkey {
namespace {

using hollyfen::ServerCommands;
using rt::Value;

constexpr double firstDay = 1'780'000'000, day = 86'400;
constexpr const char* networks[] = {"fbm", "fbm", "fbm", "vkm", "okm", "mmm"};
constexpr rt::devices::Screen screens[] = {
    {1080, 1920, 420}, {540, 960, 96}, {720, 1280, 320}, {1536, 2048, 264}, {480, 800, 233}};
// The simulated player starts more often at these levels: levels with lessons or bosses, levels next to a road block, and the
// last level.
constexpr int notableLevels[] = {1, 1, 1, 2, 5, 6, 9, 10, 15, 16, 20, 30, 45, 60, 75, 90, 105, 120};
constexpr int goldAmounts[] = {0, 30, 200, 1000, 5000};
constexpr int friendCounts[] = {0, 3, 12, 40};

// Key in `memory_`. simulateEvent() adds the key when it simulates that the player loses lives on another device.
// noteSavedLives() removes the key when the game has received the lower number of lives from the server.
constexpr const char* livesLostElsewhereKey = "lives lost elsewhere";

// After these error responses, the player cannot play on until the game is restarted.
constexpr const char* refusals[] = {R"({"error": "invalid_game_version"})",
                                    R"({"error": {"error_message": "The garden is closed for the night."}})"};
constexpr const char* refusedCommands[] = {"auth", "check_mail_in", "level_top", "new_game", "end_game", "buy_booster"};

constexpr const char* sales = R"({
  "coins": {"coins_pack_240": 60, "coins_pack_650": 200}, "coins_time": {"coins_pack_240": 7200, "coins_pack_650": 300},
  "booster": [{"id_": 1, "booster_id": 3, "type": 1, "new_price": 79, "discount": 34, "date_to": 7200},
              {"id_": 2, "booster_id": 5, "type": 1, "new_price": 99, "discount": 32, "date_to": 300}]})";

// Data that real servers send only rarely. simulateEvent() chooses a record, and answerWithRareData() adds it to one of the next
// responses.
constexpr const char* rareData[] = {
    R"({"interview": {"time": "1", "text": "Who grows the largest pumpkin?"}})",
    R"({"interview": {"time": "2", "text": "Who grows the longest bean?"}})",
    R"({"gifts": {"list": [{"r_id": 1, "user_id": "100001", "price": 199}, {"r_id": 2, "user_id": "0", "price": 0}]}})",
    R"({"show_fb_perm_dialog_ext": {"publish_action": 1, "friend_list": 1}})"};

void answerWithRareData(world::CommandCall& call) {
    Value waiting = call.world.serverData("rarity");
    for (const auto& [name, value] : waiting.members()) call.answer.set(name, value);
    waiting.clear();
}

void openGift(world::CommandCall& call) {
    call.answer.set("gifts", world::parseJson(R"({"list": [], "gift_content": {"content": {"life": 1}}})"));
}

const world::Commands commands{{"auth", answerWithRareData},
                               {"check_mail_in", answerWithRareData},
                               {"new_game", answerWithRareData},
                               {"end_game", answerWithRareData},
                               {"open_gift", openGift}};

} // namespace

Environment::Environment(int seed, const std::string& folder, Value memory) : world(memory["world"]), memory_(std::move(memory)) {
    rt::Random lot{std::uint64_t(seed)};
    usesShippedSettings_ = seed % 8 == 0;
    startsLoggedIn_ = seed % 2 == 1;
    const int levels = world::highestLevel();
    player_ = {.network = randomElement(lot, networks),
               .level = lot.chance(0.4) ? std::min(randomElement(lot, notableLevels), levels) : 1 + lot.integerBelow(levels),
               .gold = randomElement(lot, goldAmounts),
               .friends = randomElement(lot, friendCounts)};
    driver.fakeDevice.info->languageCode = randomElement(lot, hollyfen::LangManager::ALL);
    const rt::devices::Screen screen = randomElement(lot, screens);
    driver.resize(memory_["width"].integer(screen.width), memory_["height"].integer(screen.height), screen.dpi);
    // Run the game without graphics unless the seed is a multiple of 5, because drawing takes most of the time.
    if (seed % 5 != 0) driver.options.renderMode = rt::Renderer::RenderMode::None;
    driver.options.seed = std::uint64_t(seed) << 20 | std::uint64_t(memory_["runs"].integer());
    driver.options.storageFolder = folder + "/device";
    driver.addGame = [] { rt::stage().overlay().add(rt::make<hollyfen::PrePreloaderMobile>()); };

    rt::steps::makeWallClockFollowGameTime(true);
    rt::setWallClock(memory_["clock"].number(firstDay + lot.integerBelow(int(365 * day))));
    if (!usesShippedSettings_) {
        world::connectModules(world, driver.fakeDevice);
        driver.preparations.push_back([this] { hollyfen::ServerConfig::useSettings(world.serverSettings()); });
    }
    if (!memory_.has("who")) driver.preparations.push_back([this] { preparePlayer(); });
}

void Environment::preparePlayer() {
    const char* const who = usesShippedSettings_ ? "a guest without a world"
                            : startsLoggedIn_    ? player_.network.c_str()
                                                 : "a guest";
    memory_.set("who", fmt::format("{}, level {}, {} gold", who, player_.level, player_.gold));
    world::addPlayer(world, player_);
    world.serverData("stock").set("settings", Value::record({{"miner", 1}}));
    // The player must have registered long ago, because new players get no special offers.
    world::account(world, player_.network, player_.id)["user"].set("register", "2020-01-01 12:00:00");
    if (player_.level > 1) hollyfen::storeLessonsSeen(player_.id, player_.level);
    if (startsLoggedIn_) {
        if (player_.network == "fbm") world::openFacebookSession(world);
        hollyfen::storeLastNetwork(player_.network);
    } else if (player_.level > 1) {
        hollyfen::storeGuestProgress(player_.level, player_.gold);
    }
}

void Environment::updateMemory() {
    memory_.set("world", world.savedData());
    memory_.set("clock", rt::wallClock());
    memory_.set("width", driver.options.width);
    memory_.set("height", driver.options.height);
}

void Environment::runFrame() {
    if (isLagging())
        rt::app().step();
    else
        rt::app().runFor(rt::seconds(rt::ticksPerGameStep));
}

std::string Environment::rotateScreen(rt::Random& chance) {
    rt::devices::Screen screen{driver.options.height, driver.options.width};
    // Sometimes choose a random size, as if the player had resized the window.
    if (chance.chance(0.2)) screen = {400 + chance.integerBelow(1200), 400 + chance.integerBelow(1200)};
    driver.resize(screen.width, screen.height);
    return fmt::format("screen {} {} {}", screen.width, screen.height, driver.options.dpi);
}

std::string Environment::breakServers(rt::Random& chance) {
    using world::Condition;
    constexpr std::pair<const char*, Condition::Kind> kinds[] = {
        {"down", Condition::Down}, {"cut", Condition::Truncated}, {"nonsense", Condition::InvalidResponse}};
    constexpr const char* peers[] = {"", "", "", "game", "game", "save", "probe", "pictures", "fb"};
    repairServers();
    areServersBroken_ = wereServersBroken_ = true;
    if (chance.chance(0.3)) {
        driver.setNetwork(rt::NetworkAccess::Off);
        return "net off";
    }
    if (driver.isRunning() && chance.chance(0.4)) {
        rt::app().runUntilIdle();
        worldLock_ = world.lock();
        return "world lags";
    }
    const auto& [name, kind] = randomElement(chance, kinds);
    const char* const peer = randomElement(chance, peers);
    world.setServerCondition({kind}, peer);
    return fmt::format("world {} {}", name, peer);
}

void Environment::repairServers() {
    worldLock_.reset();
    world.setServerCondition({});
    world.forgetRequests();
    if (driver.network == rt::NetworkAccess::Off) driver.setNetwork(rt::NetworkAccess::Loopback);
    areServersBroken_ = false;
}

std::string Environment::simulateEvent(rt::Random& chance) {
    const auto locked = world.lock();
    const std::string someone = std::to_string(100'001 + chance.integerBelow(player_.friends));
    switch (chance.integerBelow(16)) {
    case 0:
        for (const Value stock = world::parseJson(sales); const auto& [name, value] : stock.members())
            world.serverData("stock").set(name, value);
        return "news sales";
    case 1: world.serverData("wheel").set("action", Value::record({{"min_level", 1}})); return "news wheel";
    case 2: world::account(world, player_.network, someone).set("jammed", true); return "news stuck " + someone;
    case 3:
        world.serverData("refunds").set("guest", 25);
        world::account(world, player_.network, player_.id).set("refund", 25);
        return "news refund";
    case 4:
        if (const Value copy = world::lastGuestSave(world); copy.exists())
            world::uploadFromOtherDevice(world, copy, chance.chance(0.5));
        return "news other device";
    case 5: world::account(world, player_.network, player_.id).set("helped_by", someone); return "news help from " + someone;
    case 6: {
        const std::string code = std::to_string(10 + chance.integerBelow(2));
        rt::app().handleLaunch({fmt::format("hollyfen://open?reward={}&sig_reward={}", code, world::md5(code))});
        return "news link " + code;
    }
    case 7: world.serverData("facebook")["permissions"].clear(); return "news permissions withdrawn";
    case 8:
        world::addLives(world::account(world, player_.network, player_.id), -5);
        memory_.set(livesLostElsewhereKey, true);
        return "news lives lost elsewhere";
    case 11:
        driver.fakeDevice.gameServices->dispatch("quest_rewarded", R"({"gold": 40})");
        return "news reward of the game services";
    case 9:
    case 10: {
        const Value rarity = world::parseJson(randomElement(chance, rareData));
        const auto& [name, value] = rarity.members().front();
        world.serverData("rarity").set(name, value);
        return "news " + name;
    }
    default:
        constexpr int letters[] = {ServerCommands::FRIEND_REQUEST_LIFE,   ServerCommands::FRIEND_REQUEST_SEND_LIFE,
                                   ServerCommands::FRIEND_REQUEST_UNLOCK, ServerCommands::FRIEND_REQUEST_ASK,
                                   ServerCommands::FRIEND_REQUEST_SEND,   ServerCommands::FRIEND_REQUEST_DAILY};
        const int letter = randomElement(chance, letters);
        world::sendMail(world, player_.network, someone, player_.id, letter, 2 + chance.integerBelow(4));
        return fmt::format("news mail {} from {}", letter, someone);
    }
}

std::string Environment::refuseCommands(rt::Random& chance) {
    const char *const command = randomElement(chance, refusedCommands), *const refusal = randomElement(chance, refusals);
    world.setCommandAnswer(command, refusal);
    refusesCommands_ = true;
    return fmt::format("world refuses {} with {}", command, refusal);
}

bool Environment::hasLostLivesElsewhere(const std::string& network) const {
    return network == player_.network && memory_.has(livesLostElsewhereKey);
}

void Environment::noteSavedLives(const std::string& network, int lives) {
    const auto locked = world.lock();
    if (hasLostLivesElsewhere(network) && lives <= world::account(world, network, player_.id)["user"]["life"].integer())
        memory_.remove(livesLostElsewhereKey);
}

std::string Environment::changePlayerAnswers(rt::Random& chance) {
    constexpr const char* outcomes[] = {"ok", "ok", "ok", "ok", "cancel", "fail"};
    constexpr const char* pageOutcomes[] = {"ok", "ok", "ok", "cancel", "silent"};
    const char *const store = randomElement(chance, outcomes), *const login = randomElement(chance, outcomes),
                      *const page = randomElement(chance, pageOutcomes);
    driver.fakeDevice.billing->presetResults.set("buy", store);
    driver.fakeDevice.socialNetwork->presetResults.set("login", login);
    for (const char* const name : {"authorize", "share"}) driver.fakeDevice.webView->playerAnswers.set(name, page);
    return fmt::format("player's answers: store {}, login {}, web pages {}", store, login, page);
}

} // namespace monkey
