#include "server/Connection.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "level/BubbleMain.h"
#include "map/Map.h"
#include "server/NetworkChecker.h"
#include "server/PlayerSave.h"
#include "server/ServerAnswer.h"
#include "server/TemporarySave.h"
#include "server/UnreportedWin.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

int levelTapCount = 0;           // how often the player has tapped a level on the map
std::string networkAtLevelStart; // code of the social network on which the running level was started
// The last win since the program was started. `endGame` adds this win to the player's progress, so `applyUnreportedWin` must
// ignore this win.
rt::Value lastWinOfThisRun;

// Returns the social network on which the running level was started. If no level is running, returns the current social network.
std::string socialNetworkOfRunningLevel() {
    return Connection::startLevelBeenCalled && !networkAtLevelStart.empty() ? networkAtLevelStart : PellSocApi::network();
}

// Returns true if the player is logged in to this social network now, and has an internet connection.
bool isLoggedInAndOnline(const std::string& network) {
    const bool isGuest = network == PellSocApi::NO; // a player without a login
    return !isGuest && network == PellSocApi::network() && NetworkChecker::isOnline();
}

// Returns the player's maximum number of lives. Reads the save instead of `Main::player`, because a late answer may belong to an
// account that the player has left.
int maxLives(const rt::Value& save) {
    const bool hasAmulet = PlayerSave::hasBooster(save["user_boosters"], ShopListItems::AMULET_OF_LIFE) ||
                           save["user"]["max_life"].integer() == PlayerSave::MAX_LIVES_WITH_AMULET;
    return hasAmulet ? PlayerSave::MAX_LIVES_WITH_AMULET : PlayerSave::MAX_LIVES;
}

// Stores the score and the quest progress of a won level. `network`: the social network on which the player has started the
// level.
void saveScoreAndQuests(const std::string& network, int level, int score) {
    UnreportedWin::applyQuestProgress(network);
    const bool isCurrentNetwork = network == PellSocApi::network(); // false if the player has logged in elsewhere in the meantime
    if (isCurrentNetwork) Userlevels::saveLevelRecord(level, score);
}

// If the game was closed after a win and before `endGame`, the save still contains this win. Returns an absent value if there is
// no such win.
rt::Value findWinOfEarlierRun(const rt::Value& save) {
    const rt::Value win = save[std::string_view(UnreportedWin::KEY_IN_SAVE)];
    const bool isFromThisRun = win.isSameObject(lastWinOfThisRun); // `endGame` will report this win
    return win.isRecord() && !isFromThisRun ? win : rt::Value();
}

// The save contains a win from an earlier run. Tells the map and the player's quests about this win.
void informMapAndQuestsAboutWin(rt::Value& save, const std::string& network) {
    UnreportedWin::storeWonLevel(save);         // must be first, because the next line removes data that this function needs
    UnreportedWin::applyQuestProgress(network); // adds what the player has done for their quests in the won level
}

// Amulets are items that work for a limited time. Ends those whose time is over. `network` says in which of the player's saves.
void endExpiredAmulets(const std::string& network) {
    // The player may have changed to another social network while the game was waiting for the server. The save for `network` is
    // then closed. Its amulets end when the player uses this save again.
    const bool isSaveOpen = network == PellSocApi::network();
    if (isSaveOpen) Connection::emulateBoostersTimersChecking();
}

// Sets the timer for the player's next life to the full 25 minutes. The timer has no effect while no life is missing.
void resetLifeTimer(rt::Value& user) {
    user.set("life_time", Timestamp::serverTime());      // the start of the timer
    user.set("my_time", User::DEFAULT_LIFE_REFILL_TIME); // the remaining seconds
}

// Takes the life that a level costs, unless the player has endless lives.
void takeLife(rt::Value& save) {
    rt::Value user = save["user"]; // a part of the save, not a copy

    // The timer for the next life runs only while a life is missing. So if the player still has all lives, reset it first.
    const bool hasAllLives = user["life"].integer() == user["max_life"].integer();
    if (hasAllLives) resetLifeTimer(user);

    const bool hasEndlessLives = PlayerSave::hasEndlessLives(save["user_boosters"]);
    if (!hasEndlessLives) user.set("life", std::max(0, user["life"].integer() - 1));
}

// Gives back the life that the level has cost.
void returnLife(rt::Value& save) {
    if (PlayerSave::hasEndlessLives(save["user_boosters"])) return; // the level has cost no life
    rt::Value user = save["user"];
    user.set("life", std::min(user["life"].integer() + 1, maxLives(save)));
    const bool hasAllLives = user["life"].integer() == user["max_life"].integer();
    if (hasAllLives) user.set("my_time", 0); // the time until the next life
}

void unlockNextLevel(rt::Value& save) {
    const int next = save["user"]["level"].integer() + 1;
    if (next > Main::MAX_LVL_AVAILABLE) return;
    save["user"].set("level", next);
    PlayerSave::giveFreeBooster(save, next);
}

// Opens the dialog that starts a level, without the friends' results. `tap` is the number of the player's tap on this level. Does
// nothing if the player has tapped another level since then.
void openLevelDialogWithoutResults(const std::string& levelID, int tap) {
    if (tap != levelTapCount) return;
    // `parseResponse` opens this dialog when the server has sent the level as "new_game". So pass the same data to it.
    const rt::Value level = rt::Value::record({{"id", levelID}, {"top", rt::Value::list()}});
    Connection::parseResponse(rt::Value::record({{"new_game", level}}));
}

} // namespace

// -- the friends' results on a level

// Called when the player has tapped a level on the map. Asks the game server for the friends' results on this level. Then opens
// the dialog from which the player starts the level. Without an answer, the dialog shows no results.
void Connection::loadLevelTopResults(const std::string& levelID) {
    Log::i("[Connection] loadLevelTopResults ::", levelID);

    const int tap = ++levelTapCount; // shows later whether the player has tapped another level in the meantime

    // Called when the server has answered. Also called if there is no answer; `answer` is then empty.
    const auto onEnded = [levelID, tap](ServerAnswer& answer) {
        const bool hasTappedOtherLevel = tap != levelTapCount;
        if (hasTappedOtherLevel) return applyWithoutOpeningLevel(answer);

        answer.apply(); // also opens the level's dialog if the answer contains the friends' results

        const bool hasResults = isLevelData(answer.receivedData["new_game"]);
        const bool canPlay = !isLevelRefused(answer.receivedData); // false for example if the player has no life left
        if (!hasResults && canPlay) openLevelDialogWithoutResults(levelID, tap);
    };

    // Ask the server. Without a connection or for a guest, `isReachable` is false.
    checkNetwork([levelID, onEnded](bool isReachable) {
        ServerAnswer noAnswer;
        if (!isReachable) return onEnded(noAnswer);
        askServer(COMMAND_LEVEL_TOP,
                  rt::Value::record({{"level", levelID}, {"friends_list", FriendsManager::instance().appFriendIds()}}), onEnded);
    });
}

// Updates the game with the server's answer, but does not open the dialog of the level that the answer contains.
void Connection::applyWithoutOpeningLevel(ServerAnswer& answer) {
    answer.receivedData.remove("new_game"); // the level
    answer.apply();
}

// -- the start of a level, which costs a life

// Called when the player starts a level. This costs a life, and the boosters that the player has chosen for this level. Takes
// both from the player, and then calls `callback`. The keys of `amulets` are the ids of these boosters.
void Connection::startLevel(const rt::Value& amulets, OwnedCallback<> callback) {
    // Do nothing if a level is already running. endGame() resets this flag.
    const bool isLevelRunning = startLevelBeenCalled;
    if (isLevelRunning) return;
    startLevelBeenCalled = true;

    // While this object exists, changes of the player's save stay in memory. At the end of this function, they are written to the
    // disk together.
    const SaveTransaction together;

    // Remember the social network that the player uses now. The level's result must be stored for this network, even if the
    // player logs in to another one during the level.
    const std::string network = PellSocApi::network();
    networkAtLevelStart = network;

    IdList boosterIds;
    for (const auto& [id, value] : amulets.members()) boosterIds.push_back(id);

    // If possible, let the game server take the life and the boosters. isNO() is true for a guest, who has no account on this
    // server.
    const bool canAskServer = !PellSocApi::isNO() && isOnline();
    if (canAskServer) return startLevelAtServer(boosterIds, callback); // also calls `callback`

    // Otherwise, take them from the save on this device.
    spendLifeAndBoosters(network, boosterIds);
    callback();
}

// The player starts a level, which costs a life and the chosen boosters. Asks the game server to take them from the player. If
// the server does not do this, the game does it itself. Then calls `callback`, which starts the level.
void Connection::startLevelAtServer(const IdList& boosterIds, OwnedCallback<> callback) {
    // The server's answer must contain the new number of lives. If the player has chosen boosters, it must also contain the
    // remaining boosters.
    std::vector<const char*> changedData{"life"};
    if (!boosterIds.empty()) changedData.push_back("user_boosters");

    // Called when the server has answered. Also called if it does not answer; `answer` is then empty.
    const auto onEnded = [changedData, boosterIds, callback, network = PellSocApi::network()](ServerAnswer& answer) {
        // Copy the answer into the player's save. If the new lives or the remaining boosters are missing, neither is copied. If
        // the answer contains an error message, the player sees this message instead of the level.
        const bool mustNotStart = needsErrorDialog(answer.receivedData);
        const bool hasServerTakenLife = answer.applyIfContains(changedData);
        if (mustNotStart) return;

        // If the answer is missing or incomplete, the game itself takes the life and the boosters.
        if (!hasServerTakenLife) spendLifeAndBoosters(network, boosterIds);
        callback();
    };

    // Send the command. The server calls the boosters "amulets".
    const rt::Value parameters = boosterIds.empty() ? rt::Value() : rt::Value::record({{"amulets", joinIds(boosterIds)}});
    askServer(COMMAND_NEW_GAME, parameters, onEnded);
}

// The player starts a level, but the game server has not taken the life and the chosen boosters. Takes them from the player's
// save on this device. `network` is the player's social network, which has its own save.
void Connection::spendLifeAndBoosters(const std::string& network, const IdList& boosterIds) {
    const SaveTransaction together; // writes all changes to the disk in one step

    endExpiredAmulets(network); // because some amulets give the player endless lives
    changeSaveWithoutServer(network, [&boosterIds](rt::Value& save) {
        takeLife(save); // unless the player has endless lives
        for (const std::string& id : boosterIds) PlayerSave::spendBooster(save, rt::Value(id).integer());
    });
}

// -- the end of a level; after a win, the player gets back the life that the level has cost

// Called when the player has won or lost the level `id`. Stores the result, and then calls `onDone`.
void Connection::endGame(int id, int score, int endCode, OwnedCallback<> onDone) {
    const SaveTransaction together; // writes everything that this function changes to the disk in one step
    const int level = std::min(id, Main::MAX_LVL_AVAILABLE); // only a safety check: the map has no higher levels
    const bool isWin = endCode == BubbleMain::END_GAME_WIN;

    // The player has one save for each social network. The result belongs to the save with which the level was started, even if
    // the player has changed to another social network during the level.
    const std::string network = socialNetworkOfRunningLevel();
    startLevelBeenCalled = false; // the player can now start the next level

    // Store the score and the progress of the player's quests.
    if (isWin) saveScoreAndQuests(network, level, score);
    if (Map::hasInited) Map::getInstance().updateLevelButton(level); // shows the new score on the map

    // After a win, the player gets back the life that the level has cost, and the next level is unlocked. If possible, the game
    // server does this. Both functions also call `onDone`.
    if (isLoggedInAndOnline(network))
        endLevelAtServer(level, score, endCode, onDone);
    else
        endLevelWithoutServer(network, level, score, isWin, onDone);
}

// Reports the end of a level to the game server. Calls `onDone` when the server has answered, or when it does not answer.
void Connection::endLevelAtServer(int id, int score, int endCode, OwnedCallback<> onDone) {
    if (endCode == BubbleMain::END_GAME_WIN)
        reportWin(id, score, onDone);
    else
        reportLoss(id, score, endCode, onDone);
}

// Called if the game server does not handle the end of a level. Changes the save on this device in the same way as the server
// would have done. Then calls `onDone`.
void Connection::endLevelWithoutServer(const std::string& network, int id, int score, bool isWin, const OwnedCallback<>& onDone) {
    if (isWin)
        countWinWithoutServer(network, id, score);
    else
        countLossWithoutServer(network);
    onDone();
    if (isOnline()) uploadGuestSave(network); // does nothing if the save belongs to an account
}

// The player has won a level. Tells the game server, which gives back the life that the level has cost, and unlocks the next
// level. If the server does not do this, the game does it itself. Then calls `onDone`.
void Connection::reportWin(int id, int score, OwnedCallback<> onDone) {
    // Store the win on this device, so that it is not lost if the game is closed before the server answers.
    saveWin(id, score);

    // The answer must contain the new values of everything that the win changes. Some levels also bring a free booster when they
    // are unlocked.
    std::vector<const char*> changedData{"level", "life"};
    const bool unlocksNextLevel = id == Main::player.level(); // false if the player has won this level before
    const bool bringsFreeBooster = unlocksNextLevel && PlayerSave::freeBoosterForLevel(id + 1);
    if (bringsFreeBooster) changedData.push_back("user_boosters");

    // Called when the server has answered. Also called if it does not answer; `answer` is then empty. The player may have changed
    // to another social network by then, which has its own save. So remember the `network` whose save gets the win.
    const auto onEnded = [id, score, onDone, changedData, network = PellSocApi::network()](ServerAnswer& answer) {
        const bool hasServerCountedWin = applyAnswerAfterWin(answer, changedData, id, score);
        if (!hasServerCountedWin) countWinWithoutServer(network, id, score);
        onDone();
    };
    sendLevelResult(id, score, BubbleMain::END_GAME_WIN, onEnded);
}

// The game has told the server that the player has won the level `id`. Copies the server's answer into the player's save. Returns
// false if there is no answer, or if it lacks some of `changedData`, the data that the win changes.
bool Connection::applyAnswerAfterWin(ServerAnswer& answer, const std::vector<const char*>& changedData, int id, int score) {
    if (!answer.exists()) return false;
    // Must happen first: the map adds a life while the save contains this win, but the answer already includes this life.
    removeUnreportedWin(PellSocApi::network(), id);
    const bool isApplied = answer.applyIfContains(changedData);
    if (isApplied) Userlevels::saveLevelRecord(id, score, load()["levels"]); // the server may have sent a list without this win
    return isApplied;
}

// Tells the game server that the player has lost a level.
void Connection::reportLoss(int id, int score, int endCode, OwnedCallback<> onDone) {
    const auto onEnded = [onDone, network = PellSocApi::network()](ServerAnswer& answer) {
        const bool hasServerCountedLoss = answer.apply();
        if (!hasServerCountedLoss) countLossWithoutServer(network);
        onDone();
    };
    sendLevelResult(id, score, endCode, onEnded);
}

// Tells the game server that the player has won or lost the level `id`. `onEnded` gets the server's answer, or an empty answer if
// there is none. `endCode` is 0 for a win.
void Connection::sendLevelResult(int id, int score, int endCode, ServerAnswerHandler onEnded) {
    // Called if there is no answer. Writes an error to the log, except on a new device: there, all commands except the login fail
    // until the server has sent the account's data.
    const auto logFailure = [] {
        if (!TemporarySave::isTemporary(load())) Log::e("[Connection] COMMAND_END_GAME Error");
    };

    const rt::Value result = rt::Value::record({{"level", id},
                                                {"score", score},
                                                {"success", endCode}, // the server expects 0 for a win
                                                {"friends_list", FriendsManager::instance().appFriendIds()}});
    askServer(COMMAND_END_GAME, result, onEnded, {.onFailed = logFailure});
}

// The player has won the level `id`, but the game server has not counted the win. Changes the player's save on this device in the
// same way as the server would have done. The player has one save for each social network, and `network` says which save to
// change.
void Connection::countWinWithoutServer(const std::string& network, int id, int score) {
    changeSaveWithoutServer(network, [&](rt::Value& save) {
        // The save may contain a note that this win must still be counted. Remove the note.
        removeUnreportedWin(network, id);

        // The player gets back the life that the level has cost.
        returnLife(save);

        // The first win of the highest level unlocks the next level.
        const bool isHighestLevel = save["user"]["level"].integer() == id;
        if (isHighestLevel) unlockNextLevel(save);

        // Store the score, unless the save already contains a better one.
        Userlevels::saveLevelRecord(id, score, save["levels"]);
    });
}

void Connection::countLossWithoutServer(const std::string& network) {
    // The life was already taken at the start of the level. So only mark the save as changed, and update the screen.
    changeSaveWithoutServer(network, [](rt::Value) {});
}

// Called as soon as it is certain that the player wins a level, and again when the score rises. Stores the win in the player's
// save. So it counts even if the game is closed before the end of the level.
void Connection::saveWin(int id, int score) {
    // The player has one save for each social network. Use the save with which the level was started.
    const std::string network = socialNetworkOfRunningLevel();
    rt::Value save = load(network), win = save[std::string_view(UnreportedWin::KEY_IN_SAVE)];

    // If this win is already stored, keep the record, because it also contains the player's quest progress. Otherwise, begin a
    // new record.
    if (win["level"].integer() != id) win = rt::Value::record({{"level", id}});
    win.set("score", score);

    // Write the record into the save.
    save.set(UnreportedWin::KEY_IN_SAVE, win);
    Connection::save(save, network);

    lastWinOfThisRun = win; // tells applyUnreportedWin() that endGame() will count this win
}

// Removes the stored win of the level `id`. Does nothing if the player has won another level in the meantime.
void Connection::removeUnreportedWin(const std::string& network, int id) {
    rt::Value save = load(network);
    if (save[std::string_view(UnreportedWin::KEY_IN_SAVE)]["level"].integer() != id) return;
    save.remove(UnreportedWin::KEY_IN_SAVE);
    Connection::save(save, network);
}

// Called when the game opens a save. As soon as the player wins a level, the game stores a record of the win in the save. If the
// game was closed before it has counted the win, this record is still there. Counts the win now.
void Connection::applyUnreportedWin() {
    rt::Value save = load(); // the save itself, not a copy
    const rt::Value win = findWinOfEarlierRun(save);
    if (!win.exists()) return;
    const SaveTransaction together; // writes all changes to the disk in one step

    // The map will show what the player has unlocked, and the quests get the progress from this level. Both read the record.
    const std::string network = PellSocApi::network();
    informMapAndQuestsAboutWin(save, network);

    // Give back the life that the level has cost, unlock the next level if necessary, and delete the record.
    addMissingWin(network, win);
}

void Connection::addMissingWin(const std::string& network, const rt::Value& win) {
    // If the game was closed while it was reporting the win, the server may already have counted it.
    applyMissingChange([&] { countWinWithoutServer(network, win["level"].integer(), win["score"].integer()); });
}

// Unlocks the next level only for a guest. If the player has an account, the game server must unlock this level.
void Connection::unlockLevelAfterGameUpdate() {
    const rt::Value save = load();
    const int level = save["user"]["level"].integer();
    const bool isWon = Userlevels::getLevelById(level, save["levels"])["score"].integer() > 0;
    if (PellSocApi::isNO() && isWon) changeSaveWithoutServer(PellSocApi::NO, &unlockNextLevel);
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
