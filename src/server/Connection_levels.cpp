#include "server/Connection.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "level/BubbleMain.h"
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
    const bool hasAmulet = SaveRecord::hasBooster(save["user_boosters"], ShopListItems::AMULET_OF_LIFE) ||
                           save["user"]["max_life"].integer() == SaveRecord::MAX_LIVES_WITH_AMULET;
    return hasAmulet ? SaveRecord::MAX_LIVES_WITH_AMULET : SaveRecord::MAX_LIVES;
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
    static int requestCount = 0;
    const auto isNewestRequest = [number = ++requestCount] { return number == requestCount; };
    const OneTimeCallback openDialogWithoutResults([levelID, isNewestRequest] {
        if (!isNewestRequest()) return;
        // The server sends a level and the friends' results as the member "new_game". `parseResponse` then opens the level's
        // dialog.
        const rt::Value level = rt::Value::record({{"id", levelID}, {"top", rt::Value::list()}});
        parseResponse(rt::Value::record({{"new_game", level}}));
    });
    checkNetwork([levelID, isNewestRequest, openDialogWithoutResults](bool isReachable) {
        if (!isReachable) return openDialogWithoutResults();
        const auto answered = [openDialogWithoutResults, isNewestRequest](rt::Value answer) {
            if (!isNewestRequest()) {
                answer.remove("new_game"); // the player has tapped another level, so `parseResponse` must not open this dialog
                parseResponse(answer);
                return;
            }
            const rt::Value level = parseResponse(answer)["new_game"];
            const bool isUsable = isLevelRecord(level) || hasError(level) || hasBlockingError(answer);
            if (!isUsable) openDialogWithoutResults();
        };
        sendCommand(COMMAND_LEVEL_TOP,
                    rt::Value::record({{"level", levelID}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
                    {.onAnswer = answered, .onFailed = openDialogWithoutResults});
    });
}

// -- the start of a level, which costs a life

void Connection::startLevel(const rt::Value& amulets, OwnedCallback<> callback) {
    if (startLevelBeenCalled) return;
    startLevelBeenCalled = true;
    const SaveTransaction together;
    const std::string network = PellSocApi::network();
    networkAtLevelStart = network;
    Ids boosterIds;
    for (const auto& [id, value] : amulets.members()) boosterIds.push_back(id);
    const OneTimeCallback startWithoutServer([network, boosterIds, callback] {
        startLevelLocally(network, boosterIds);
        callback();
    });
    if (PellSocApi::isNO() || !isOnline()) return startWithoutServer();

    std::vector<const char*> changedMembers{"life"};
    if (!boosterIds.empty()) changedMembers.push_back("user_boosters");
    const auto answered = [startWithoutServer, callback, changedMembers](const rt::Value& answer) {
        const bool hasServerTakenLife = applyResponseIfComplete(answer, changedMembers);
        const bool isBlocked = hasBlockingError(answer); // the level cannot start, because an error dialog blocks the game
        if (isBlocked) return startWithoutServer.cancel();
        if (!hasServerTakenLife) return startWithoutServer();
        startWithoutServer.cancel();
        callback();
    };
    sendCommand(COMMAND_NEW_GAME, boosterIds.empty() ? rt::Value() : rt::Value::record({{"amulets", joinIds(boosterIds)}}),
                {.onAnswer = answered, .onFailed = startWithoutServer});
}

void Connection::startLevelLocally(const std::string& network, const Ids& boosterIds) {
    const SaveTransaction together;
    if (network == PellSocApi::network()) emulateBoostersTimersChecking(); // an expired amulet must not save the life
    changeSaveLocally(network, [&boosterIds](rt::Value save) {
        rt::Value user = save["user"];
        if (user["life"].integer() == user["max_life"].integer()) { // all lives were full, so the refill timer starts now
            user.set("life_time", Timestamp::serverTime());
            user.set("my_time", User::DEFAULT_LIFE_REFILL_TIME);
        }
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) user.set("life", std::max(0, user["life"].integer() - 1));
        for (const std::string& id : boosterIds) SaveRecord::spendBooster(save, rt::Value(id).integer());
    });
}

// -- the end of a level; after a win, the player gets back the life that the level has cost

void Connection::endGame(int id, int score, int endCode, OwnedCallback<> onDone) {
    const bool isWin = endCode == BubbleMain::END_GAME_WIN;
    const std::string network = networkOfRunningLevel();
    const bool isCurrentNetwork = network == PellSocApi::network();
    startLevelBeenCalled = false;
    const SaveTransaction together;
    id = std::min(id, Main::MAX_LVL_AVAILABLE);
    if (isWin) UnreportedWin::applyQuestProgress(network);
    if (isWin && isCurrentNetwork) Userlevels::saveLevelRecord(id, score);
    if (Map::hasInited) Map::getInstance().updateLevelButton(id);

    const OneTimeCallback endWithoutServer([network, id, isWin, score, onDone] {
        endLevelLocally(network, id, isWin ? std::optional(score) : std::nullopt);
        onDone();
    });
    const bool online = isOnline();
    if (PellSocApi::isNO() || !online || !isCurrentNetwork) {
        endWithoutServer();
        if (online) uploadGuestSave(network); // does nothing for an account
        return;
    }
    if (isWin) saveWin(id, score);
    std::vector<const char*> membersChangedByWin{"level", "life"};
    if (isWin && id == Main::player.level() && SaveRecord::freeBoosterForLevel(id + 1))
        membersChangedByWin.push_back("user_boosters");
    const auto answered = [=](const rt::Value& answer) {
        // Remove the unreported win from the save before the answer is applied. Otherwise, `Map::updateLivesFromSave` would add a
        // life for this win, although the answer already includes this life.
        if (isWin) removeUnreportedWin(network, id);
        const bool hasServerCountedResult =
            isWin ? applyResponseIfComplete(answer, membersChangedByWin) : parseResponse(answer).exists();
        if (!hasServerCountedResult) return endWithoutServer();
        endWithoutServer.cancel();
        // Store the result again, because an earlier answer of the server may have replaced the list of levels by an older list.
        if (isWin) Userlevels::saveLevelRecord(id, score, load()["levels"]);
        onDone();
    };
    const auto failed = [endWithoutServer] {
        // On a new device, all commands except the login fail until the server has sent the account's data. Do not log this as an
        // error.
        if (!TemporarySave::isTemporary(load())) Log::e("[Connection] COMMAND_END_GAME Error");
        endWithoutServer();
    };
    sendCommand(
        COMMAND_END_GAME,
        rt::Value::record(
            {{"level", id}, {"score", score}, {"success", endCode}, {"friends_list", FriendsManager::instance().appFriendIds()}}),
        {.onAnswer = answered, .onFailed = failed});
}

void Connection::endLevelLocally(const std::string& network, int id, std::optional<int> winScore) {
    changeSaveLocally(network, [&](rt::Value save) {
        if (!winScore) return; // a loss changes nothing, because the life was taken at the start of the level
        removeUnreportedWin(network, id);
        rt::Value user = save["user"];
        if (!SaveRecord::hasEndlessLives(save["user_boosters"])) {
            // After a win, the player gets back the life that the level has cost.
            user.set("life", std::min(user["life"].integer() + 1, maxLives(save)));
            const bool hasAllLives = user["life"].integer() == user["max_life"].integer();
            if (hasAllLives) user.set("my_time", 0); // the time until the next life
        }
        if (user["level"].integer() == id) unlockNextLevel(save);
        // `endGame` has already stored the result. But since then, an answer of the server may have replaced the list of levels
        // by an older list, so store the result again.
        Userlevels::saveLevelRecord(id, *winScore, save["levels"]);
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

// If the game was closed after a win and before `endGame`, the save contains this win. This function then ends the level.
void Connection::applyUnreportedWin() {
    const rt::Value save = load(), win = save[std::string_view(UnreportedWin::RECORD_KEY)];
    const bool isFromThisRun = win.isSameObject(lastWinSinceGameStart); // `endGame` will report this win
    if (!win.isRecord() || isFromThisRun) return;
    const SaveTransaction together;
    UnreportedWin::storeUnseenWin(save); // the map then shows the player what the win has unlocked
    UnreportedWin::applyQuestProgress(PellSocApi::network());
    const auto endLevel = [&win] { endLevelLocally(PellSocApi::network(), win["level"].integer(), win["score"].integer()); };
    applyUncertainChange(endLevel); // "uncertain", because the game server may already know the win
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
