#include "server/Connection.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "map/Map.h"
#include "server/LocalAnswer.h"
#include "server/NetworkChecker.h"
#include "server/SaveRecord.h"
#include "server/TemporarySave.h"
#include "server/UnreportedWin.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <optional>

namespace hollyfen {
namespace {

std::string levelsNetwork; // code of the social network on which the running level was started
// The latest win of this run of the game, which `endGame` will report.
rt::Value keptWin;

std::string playingNetwork() {
    return Connection::startLevelBeenCalled && !levelsNetwork.empty() ? levelsNetwork : PellSocApi::network();
}

// Returns the maximum number of lives. `Main::player` may already be another account.
int mostLives(const rt::Value& save) {
    const bool amulet = SaveRecord::owns(save["user_boosters"], ShopListItems::AMULET_OF_LIFE) ||
                        save["user"]["max_life"].integer() == SaveRecord::LIVES_WITH_AMULET;
    return amulet ? SaveRecord::LIVES_WITH_AMULET : SaveRecord::LIVES;
}

void openNextLevel(rt::Value save) {
    const int next = save["user"]["level"].integer() + 1;
    if (next > Main::MAX_LVL_AVAILABLE) return;
    save["user"].set("level", next);
    SaveRecord::giveFreeBooster(save, next);
}

} // namespace

// -- the friends' results on a level

void Connection::loadLevelTopResults(const std::string& levelID) {
    Log::i("[Connection] loadLevelTopResults ::", levelID);
    // Only the dialog of the last tapped level may open.
    static int questions = 0;
    const auto isNewest = [number = ++questions] { return number == questions; };
    const LocalAnswer local([levelID, isNewest] {
        if (!isNewest()) return;
        parseResponse(rt::Value::record({{"new_game", rt::Value::record({{"id", levelID}, {"top", rt::Value::list()}})}}));
    });
    probeNetwork([levelID, isNewest, local](bool reachable) {
        if (!reachable) return local();
        const auto answered = [local, isNewest](rt::Value answer) {
            if (!isNewest()) answer.remove("new_game");
            const rt::Value level = parseResponse(answer)["new_game"];
            if (!isLevel(level) && !hasError(level) && !isBlocking(answer)) local();
        };
        sendCommand(COMMAND_LEVEL_TOP,
                    rt::Value::record({{"level", levelID}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
                    {.answered = answered, .failed = local});
    });
}

// -- the start of a level, which costs a life

void Connection::startLevel(const rt::Value& amulets, OwnedCall<> callback) {
    if (std::exchange(startLevelBeenCalled, true)) return;
    const SaveTransaction together;
    levelsNetwork = PellSocApi::network();
    Ids chosen;
    for (const auto& [id, value] : amulets.members()) chosen.push_back(id);
    const LocalAnswer local([network = PellSocApi::network(), chosen, callback] {
        startLocally(network, chosen);
        callback();
    });
    if (PellSocApi::isNO() || !isOnline()) return local();
    const auto answered = [local, callback, withItems = !chosen.empty()](const rt::Value& answer) {
        const bool counted = withItems ? parsePlayer(answer, {"life", "user_boosters"}) : parsePlayer(answer, {"life"});
        const bool blocked = isBlocking(answer);
        if (!counted && !blocked) return local(); // the answer does not show that the server has taken the life
        local.drop();
        if (!blocked) callback();
    };
    sendCommand(COMMAND_NEW_GAME, chosen.empty() ? rt::Value() : rt::Value::record({{"amulets", joined(chosen)}}),
                {.answered = answered, .failed = local});
}

void Connection::startLocally(const std::string& network, const Ids& chosen) {
    const SaveTransaction together;
    if (network == PellSocApi::network()) emulateBoostersTimersChecking();
    changeLocally(network, [&chosen](rt::Value save) {
        rt::Value user = save["user"];
        if (user["life"].integer() == user["max_life"].integer()) { // the lost life starts to refill now
            user.set("life_time", Timestamp::time());
            user.set("my_time", User::DEFAULT_LIFE_REFILL_TIME);
        }
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) user.set("life", std::max(0, user["life"].integer() - 1));
        for (const std::string& id : chosen) SaveRecord::spendBooster(save, rt::Value(id).integer());
    });
}

// -- the end of a level; a won level costs no life

void Connection::endGame(int id, int score, int success, OwnedCall<> onDone) {
    const std::string network = playingNetwork();
    const bool present = network == PellSocApi::network();
    startLevelBeenCalled = false;
    const SaveTransaction together;
    id = std::min(id, Main::MAX_LVL_AVAILABLE);
    if (success == 0) UnreportedWin::countQuests(network);
    if (success == 0 && present) Userlevels::saveLevelRecord(id, score);
    if (Map::hasInited) Map::getInstance().updateLevel(id);

    const auto won = success == 0 ? std::optional(score) : std::nullopt;
    const LocalAnswer local([network, id, won, onDone] {
        endLocally(network, id, won);
        onDone();
    });
    const bool online = isOnline();
    if (PellSocApi::isNO() || !online || !present) {
        local();
        if (online) uploadGuest(network);
        return;
    }
    if (won) saveWin(id, score);
    std::vector<const char*> changed{"level", "life"};
    if (won && id == Main::player.level() && SaveRecord::freeBoosterOf(id + 1)) changed.push_back("user_boosters");
    const auto answered = [network, id, won, changed, local, onDone](const rt::Value& answer) {
        // The map would add another life for a stored win.
        if (won) forgetWin(network, id);
        const bool counted = won ? parsePlayer(answer, changed) : parseResponse(answer).exists();
        if (!counted) return local(); // the answer does not show that the server has counted the result
        local.drop();
        // An earlier answer may have replaced the levels by an older list.
        if (won) Userlevels::saveLevelRecord(id, *won, load()["levels"]);
        onDone();
    };
    const auto failed = [local] {
        // On a new device, commands fail until the account's data has arrived.
        if (!TemporarySave::is(load())) Log::e("[Connection] COMMAND_END_GAME Error");
        local();
    };
    sendCommand(
        COMMAND_END_GAME,
        rt::Value::record(
            {{"level", id}, {"score", score}, {"success", success}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
        {.answered = answered, .failed = failed});
}

void Connection::endLocally(const std::string& network, int id, std::optional<int> score) {
    changeLocally(network, [&](rt::Value save) {
        if (!score) return;
        forgetWin(network, id);
        rt::Value user = save["user"];
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) {
            user.set("life", std::min(user["life"].integer() + 1, mostLives(save)));
            if (user["life"].integer() == user["max_life"].integer()) user.set("my_time", 0);
        }
        if (user["level"].integer() == id) openNextLevel(save);
        // An earlier answer may have replaced the levels by an older list.
        Userlevels::saveLevelRecord(id, *score, save["levels"]);
    });
}

void Connection::saveWin(int id, int score) {
    rt::Value save = load(playingNetwork()), win = save[std::string_view(UnreportedWin::RECORD)];
    // The stored record for this level already contains the quest progress.
    if (win["level"].integer() != id) win = rt::Value::record({{"level", id}});
    win.set("score", score);
    save.set(UnreportedWin::RECORD, win);
    Connection::save(save, playingNetwork());
    keptWin = win;
}

void Connection::forgetWin(const std::string& network, int id) {
    rt::Value save = load(network);
    if (save[std::string_view(UnreportedWin::RECORD)]["level"].integer() != id) return;
    save.remove(UnreportedWin::RECORD);
    Connection::save(save, network);
}

void Connection::finishAwaitedWin() {
    const rt::Value save = load(), win = save[std::string_view(UnreportedWin::RECORD)];
    if (!win.isRecord() || win.isSameObject(keptWin)) return;
    const SaveTransaction together;
    UnreportedWin::storeUnseenWin(save);
    UnreportedWin::countQuests(PellSocApi::network());
    applyUncertainChange([&win] { endLocally(PellSocApi::network(), win["level"].integer(), win["score"].integer()); });
}

// Affects only guests. The server decides the level of an account.
void Connection::passWonLevel() {
    const rt::Value save = load();
    const int level = save["user"]["level"].integer();
    const bool isWon = Userlevels::getLevelById(level, save["levels"])["score"].integer() > 0;
    if (PellSocApi::isNO() && isWon) changeLocally(PellSocApi::NO, &openNextLevel);
}

// -- help for friends who are stuck on a level

void Connection::accept_help_jammed_level(const rt::Value& params, OwnedCall<const rt::Value&> callback) {
    onJammedCallback_ = std::move(callback);
    sendCommand(COMMAND_JAMMED_LEVEL, params, {.failed = &NetworkChecker::showNoNetwork});
}

void Connection::loadJammedFriends(OwnedCall<const rt::Value&> handler, OwnedCall<> failed) {
    sendCommand(COMMAND_LOAD_JAMMED_FRIENDS, rt::Value::record({{"friends_list", FriendsManager::instance().appFriendIds()}}),
                {.answered = handler, .failed = failed});
}

} // namespace hollyfen
