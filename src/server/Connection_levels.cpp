#include "server/Connection.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "map/Map.h"
#include "server/NetworkChecker.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/TemporarySave.h"
#include "server/UnreportedWin.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <optional>

namespace hollyfen {
namespace {

std::string networkAtLevelStart; // code of the social network on which the running level was started
// The last win since the program was started. `endGame` adds this win to the player's progress, so `applyUnreportedWin` must
// ignore this win.
rt::Value lastWinSinceGameStart;

// Returns the social network on which the running level was started. If no level is running, returns the current social network.
std::string networkOfRunningLevel() {
    return Connection::startLevelBeenCalled && !networkAtLevelStart.empty() ? networkAtLevelStart : PellSocApi::network();
}

// Returns the player's maximum number of lives. Reads the save instead of `Main::player`, because a late answer may belong to an
// account that the player has left.
int maxLives(const rt::Value& save) {
    const bool amulet = SaveRecord::hasBooster(save["user_boosters"], ShopListItems::AMULET_OF_LIFE) ||
                        save["user"]["max_life"].integer() == SaveRecord::MAX_LIVES_WITH_AMULET;
    return amulet ? SaveRecord::MAX_LIVES_WITH_AMULET : SaveRecord::MAX_LIVES;
}

void unlockNextLevel(rt::Value save) {
    const int next = save["user"]["level"].integer() + 1;
    if (next > Main::MAX_LVL_AVAILABLE) return;
    save["user"].set("level", next);
    SaveRecord::giveFreeBooster(save, next);
}

} // namespace

// -- the friends' results on a level

void Connection::loadLevelTopResults(const std::string& levelID) {
    Log::i("[Connection] loadLevelTopResults ::", levelID);
    // The player may tap another level before the answer arrives. Then only the dialog of the last tapped level opens.
    static int questions = 0;
    const auto isNewest = [number = ++questions] { return number == questions; };
    const OneTimeCallback local([levelID, isNewest] {
        if (!isNewest()) return;
        parseResponse(rt::Value::record({{"new_game", rt::Value::record({{"id", levelID}, {"top", rt::Value::list()}})}}));
    });
    checkNetwork([levelID, isNewest, local](bool reachable) {
        if (!reachable) return local();
        const auto answered = [local, isNewest](rt::Value answer) {
            if (!isNewest()) answer.remove("new_game");
            const rt::Value level = parseResponse(answer)["new_game"];
            if (!isLevelRecord(level) && !hasError(level) && !hasBlockingError(answer)) local();
        };
        sendCommand(COMMAND_LEVEL_TOP,
                    rt::Value::record({{"level", levelID}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
                    {.onAnswer = answered, .onFailed = local});
    });
}

// -- the start of a level, which costs a life

void Connection::startLevel(const rt::Value& amulets, OwnedCallback<> callback) {
    if (std::exchange(startLevelBeenCalled, true)) return;
    const SaveTransaction together;
    networkAtLevelStart = PellSocApi::network();
    Ids chosen;
    for (const auto& [id, value] : amulets.members()) chosen.push_back(id);
    const OneTimeCallback local([network = PellSocApi::network(), chosen, callback] {
        startLevelLocally(network, chosen);
        callback();
    });
    if (PellSocApi::isNO() || !isOnline()) return local();
    const auto answered = [local, callback, withItems = !chosen.empty()](const rt::Value& answer) {
        const bool counted =
            withItems ? applyResponseIfComplete(answer, {"life", "user_boosters"}) : applyResponseIfComplete(answer, {"life"});
        const bool blocked = hasBlockingError(answer);
        if (!counted && !blocked) return local(); // the answer does not show that the server has taken the life
        local.cancel();
        if (!blocked) callback();
    };
    sendCommand(COMMAND_NEW_GAME, chosen.empty() ? rt::Value() : rt::Value::record({{"amulets", joinIds(chosen)}}),
                {.onAnswer = answered, .onFailed = local});
}

void Connection::startLevelLocally(const std::string& network, const Ids& chosen) {
    const SaveTransaction together;
    if (network == PellSocApi::network()) emulateBoostersTimersChecking();
    changeSaveLocally(network, [&chosen](rt::Value save) {
        rt::Value user = save["user"];
        if (user["life"].integer() == user["max_life"].integer()) { // all lives were full, so the refill timer starts now
            user.set("life_time", Timestamp::serverTime());
            user.set("my_time", User::DEFAULT_LIFE_REFILL_TIME);
        }
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) user.set("life", std::max(0, user["life"].integer() - 1));
        for (const std::string& id : chosen) SaveRecord::spendBooster(save, rt::Value(id).integer());
    });
}

// -- the end of a level; after a win, the player gets back the life that the level has cost

void Connection::endGame(int id, int score, int success, OwnedCallback<> onDone) {
    const std::string network = networkOfRunningLevel();
    const bool present = network == PellSocApi::network();
    startLevelBeenCalled = false;
    const SaveTransaction together;
    id = std::min(id, Main::MAX_LVL_AVAILABLE);
    if (success == 0) UnreportedWin::applyQuestProgress(network);
    if (success == 0 && present) Userlevels::saveLevelRecord(id, score);
    if (Map::hasInited) Map::getInstance().updateLevelButton(id);

    const auto won = success == 0 ? std::optional(score) : std::nullopt;
    const OneTimeCallback local([network, id, won, onDone] {
        endLevelLocally(network, id, won);
        onDone();
    });
    const bool online = isOnline();
    if (PellSocApi::isNO() || !online || !present) {
        local();
        if (online) uploadGuestSave(network);
        return;
    }
    if (won) saveWin(id, score);
    std::vector<const char*> changed{"level", "life"};
    if (won && id == Main::player.level() && SaveRecord::freeBoosterForLevel(id + 1)) changed.push_back("user_boosters");
    const auto answered = [network, id, won, changed, local, onDone](const rt::Value& answer) {
        // Remove the unreported win from the save before the answer is applied. Otherwise, `Map::updateLivesFromSave` would add a
        // life for this win, although the answer already includes this life.
        if (won) removeUnreportedWin(network, id);
        const bool counted = won ? applyResponseIfComplete(answer, changed) : parseResponse(answer).exists();
        if (!counted) return local(); // the answer does not show that the server has counted the result
        local.cancel();
        // Store the result again, because an earlier answer of the server may have replaced the list of levels by an older list.
        if (won) Userlevels::saveLevelRecord(id, *won, load()["levels"]);
        onDone();
    };
    const auto failed = [local] {
        // On a new device, all commands except the login fail until the server has sent the account's data. Do not log this as an
        // error.
        if (!TemporarySave::isTemporary(load())) Log::e("[Connection] COMMAND_END_GAME Error");
        local();
    };
    sendCommand(
        COMMAND_END_GAME,
        rt::Value::record(
            {{"level", id}, {"score", score}, {"success", success}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
        {.onAnswer = answered, .onFailed = failed});
}

void Connection::endLevelLocally(const std::string& network, int id, std::optional<int> score) {
    changeSaveLocally(network, [&](rt::Value save) {
        if (!score) return;
        removeUnreportedWin(network, id);
        rt::Value user = save["user"];
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) {
            user.set("life", std::min(user["life"].integer() + 1, maxLives(save)));
            if (user["life"].integer() == user["max_life"].integer()) user.set("my_time", 0);
        }
        if (user["level"].integer() == id) unlockNextLevel(save);
        // Store the result again, because an answer of the server may have replaced the list of levels by an older list.
        Userlevels::saveLevelRecord(id, *score, save["levels"]);
    });
}

void Connection::saveWin(int id, int score) {
    rt::Value save = load(networkOfRunningLevel()), win = save[std::string_view(UnreportedWin::RECORD_KEY)];
    // If a win of the same level is already stored, only update its score, because the stored record also contains the quest
    // progress.
    if (win["level"].integer() != id) win = rt::Value::record({{"level", id}});
    win.set("score", score);
    save.set(UnreportedWin::RECORD_KEY, win);
    Connection::save(save, networkOfRunningLevel());
    lastWinSinceGameStart = win;
}

// Removes the stored win of the level `id`. Does nothing if the player has won another level in the meantime.
void Connection::removeUnreportedWin(const std::string& network, int id) {
    rt::Value save = load(network);
    if (save[std::string_view(UnreportedWin::RECORD_KEY)]["level"].integer() != id) return;
    save.remove(UnreportedWin::RECORD_KEY);
    Connection::save(save, network);
}

void Connection::applyUnreportedWin() {
    const rt::Value save = load(), win = save[std::string_view(UnreportedWin::RECORD_KEY)];
    if (!win.isRecord() || win.isSameObject(lastWinSinceGameStart)) return;
    const SaveTransaction together;
    UnreportedWin::storeUnseenWin(save);
    UnreportedWin::applyQuestProgress(PellSocApi::network());
    applyUncertainChange([&win] { endLevelLocally(PellSocApi::network(), win["level"].integer(), win["score"].integer()); });
}

// Unlocks the next level only for a guest. If the player has an account, the game server must unlock this level.
void Connection::unlockLevelAfterUpdate() {
    const rt::Value save = load();
    const int level = save["user"]["level"].integer();
    const bool isWon = Userlevels::getLevelById(level, save["levels"])["score"].integer() > 0;
    if (PellSocApi::isNO() && isWon) changeSaveLocally(PellSocApi::NO, &unlockNextLevel);
}

// -- help for friends who are stuck on a level

void Connection::accept_help_jammed_level(const rt::Value& params, OwnedCallback<const rt::Value&> callback) {
    onJammedCallback_ = std::move(callback);
    sendCommand(COMMAND_JAMMED_LEVEL, params, {.onFailed = &NetworkChecker::showNoNetwork});
}

void Connection::loadJammedFriends(OwnedCallback<const rt::Value&> handler, OwnedCallback<> failed) {
    sendCommand(COMMAND_LOAD_JAMMED_FRIENDS, rt::Value::record({{"friends_list", FriendsManager::instance().appFriendIds()}}),
                {.onAnswer = handler, .onFailed = failed});
}

} // namespace hollyfen
