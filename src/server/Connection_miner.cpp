#include "server/Connection.h"

#include "app/Display.h"
#include "base/log/Log.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "server/OneTimeCallback.h"
#include "server/ServerLoader.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {
namespace {

// The server must know for which tournament the mini-game counts.
rt::Value minigameParameters() { return rt::Value::record({{"miner_type", MinerManager::miner_type}}); }

// Called if the server has not done what the player wanted. Tells them that there is no connection, unless the server's own error
// message is still on the screen.
void showFailure() { NetworkChecker::showNoNetwork(); }

// A report is the result of one mini-game. The save contains a list of the reports that were not sent to the server yet.
constexpr std::string_view unsentReportsKey = "miner_reports";

rt::Value reportsInQueue = rt::Value::list(); // reports whose commands are running or waiting in the queue

bool isInQueue(const rt::Value& report) {
    return std::ranges::any_of(reportsInQueue.items(), [&report](const rt::Value& each) { return each.isSameObject(report); });
}

// Removes `report` from the caller's list, because copies of an rt::Value share their data.
void removeReport(rt::Value reports, const rt::Value& report) {
    std::erase_if(reports.items(), [&report](const rt::Value& each) { return each.isSameObject(report); });
}

void enableButtons() {
    if (Display::isMinesweeperGame() && MinesweeperGamePanel::currentInstanse)
        MinesweeperGamePanel::currentInstanse->enableButtons();
}

// Returns true if the answer contains an error. Shows the error in a banner, and removes it from the answer, so that
// `parseResponse` does not open a dialog that blocks the game.
bool showAndRemoveError(rt::Value answer) {
    const rt::Value error = answer["error"];
    if (error.isRecord()) {
        answer.remove("error");
        NotificationToaster::getInstance().show(error["error_message"].text(), NotificationToaster::CROSS_MARK);
    }
    return error.exists();
}

// Called when the server has answered a command of the mini-game, which older names call the miner. First tells the caller
// whether the server has accepted the command, and then updates the game with the rest of the answer.
void parseMiner(const rt::Value& answer, const std::function<void(bool isAccepted)>& callback) {
    Log::i("Miner response :", Log::shortenedJson(answer));

    // If the callback throws an exception, runGuarded() logs it. The answer is then still applied below.
    rt::runGuarded("callback of a mini-game command", [&] {
        const bool isRefused = showAndRemoveError(answer); // shows the error message to the player
        callback(!isRefused);
    });

    Connection::parseResponse(answer);
}

} // namespace

// The player opens the mini-game. Asks the server for the mini-game's data. `callback` opens the mini-game as soon as this data
// has arrived.
void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    // The player now waits. When the data arrives, parseResponse() ends the waiting and calls `callback`. If it does not arrive,
    // onErrorGetTop() ends the waiting.
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook(); // shows the spinner
    MinerManager::instance().isStarting = true;
    minesweeperDataCallback_ = std::move(callback);

    // Called when the server has answered.
    const auto answered = [](const rt::Value& answer) {
        showAndRemoveError(answer); // does nothing if the answer contains no error message
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) onErrorGetTop();
    };

    // Called if there is no answer. If the player has cancelled the request, they no longer wait, and need no message.
    const auto failed = [] {
        const bool isPlayerWaiting = MinerManager::instance().isStarting;
        if (isPlayerWaiting) NetworkChecker::showNoNetwork();
        onErrorGetTop();
    };

    sendCommand(COMMAND_TOP_MINER_GAME, minigameParameters(), {.onAnswer = answered, .onFailed = failed});
}

void Connection::onErrorGetTop() {
    minesweeperDataCallback_ = {};
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner
    MinerManager::instance().isStarting = false;
    HelperHF::CAN_SHOW_QUEST_HELPER = true; // the map's button for the mini-game has set this to false
}

void Connection::discardStartingMinesweeper() {
    onErrorGetTop();
    ServerLoader::getInstance().cancelCurrentLoad();
}

// The player starts the mini-game. They have some free games each day, and pay gold for each further game. Calls `callback` if
// the server has accepted the start, otherwise `failed`.
void Connection::startMinerGame(int difficulty, OwnedCallback<> callback, OwnedCallback<> failed) {
    const OneTimeCallback unblockScreen = blockScreen();      // shows a spinner until the server has answered
    const bool hasUsedFreeGame = MinerManager::onStartGame(); // uses up a free game if the player has one left

    // Called when the server has answered, or if it does not answer.
    const auto onEnded = [unblockScreen, callback, failed, hasUsedFreeGame](bool isStarted) {
        if (isStarted) {
            unblockScreen();
            callback();
        } else {
            showFailure();
            if (hasUsedFreeGame) ++MinerManager::freeGames; // the player gets the free game back
            unblockScreen();
            failed();
        }
    };

    // Ask the server to start the game. If no free game is left, the server takes gold for it.
    rt::Value game = minigameParameters();
    game.set("type", difficulty);
    buyInMinigame(COMMAND_START_MINER_GAME, game, /*maxPrice=*/MinerManager::costGame, onEnded);
}

// The player buys something in the mini-game, for example a hint. The server takes up to `maxPrice` gold, and answers how much is
// left. At the end, calls `onEnded` with true if the player gets what they wanted.
void Connection::buyInMinigame(const char* command, const rt::Value& parameters, int maxPrice,
                               std::function<void(bool isAccepted)> onEnded) {
    // Called when the server has answered. Calls `onEnded`, and updates the player's gold.
    const auto answered = [onEnded](const rt::Value& answer) { parseMiner(answer, onEnded); };

    // Called if the server has refused the command without any message.
    const auto refused = [onEnded] { onEnded(false); };

    // Called if there is no answer. The player gets nothing and must not pay. If the server has taken gold, the next command
    // gives it back by uploading the save, which still contains this gold.
    const auto failed = [onEnded, network = PellSocApi::network()] {
        uploadSaveWithNextCommand(network);
        onEnded(false);
    };

    sendCommand(command, parameters,
                {.onAnswer = answered, .onRefused = refused, .onFailed = failed, .goldServerMayTake = maxPrice});
}

// The player has won or lost the mini-game. Stores the result in the save, and then sends it to the server. `status`:
// `MinerManager::STATUS_WIN` or `STATUS_FAIL`.
void Connection::endMinerGame(int status, const rt::Value& results) {
    rt::Value report = results.copy(), save = load();
    report.set("status", status);

    // Add the won stars to the player's entry in the list of the best players. This does not change the save.
    MinerManager::addStars(results["stars"].integer());

    // Add the result to the list of unsent results in the save. So it is not lost if the player is offline.
    rt::Value reports = save[unsentReportsKey];
    reports.push(report); // creates the list if there is none
    save.set(unsentReportsKey, reports);
    Connection::save(save);

    // Send all results in this list.
    sendMinigameResults();
}

// Sends the results of the mini-game that are still in the save, for example because the player was offline.
void Connection::sendMinigameResults() {
    // A player with an account must be logged in. A guest has no account.
    const bool isGuest = PellSocApi::isNO(), isLoggedIn = getUserID() != "0";
    if (!isOnline() || (!isGuest && !isLoggedIn)) return;

    // Send each result. Loop over a copy of the list, because sent results disappear from the list in the save.
    const rt::Value listInSave = load()[unsentReportsKey];
    const rt::Value::Items reports = listInSave.items();
    for (const rt::Value& report : reports) {
        if (isInQueue(report)) continue; // an earlier call of this function is still sending it
        const auto removeFromSave = [listInSave, report] {
            removeReport(listInSave, report);
            SaveTransaction::write(); // writes the save to the disk
        };
        sendMinigameResult(report, removeFromSave);
    }
}

// Sends the result of a mini-game, `report`, to the server. Calls `removeFromSave` as soon as the request leaves the device, and
// does not wait for the answer. Otherwise, if the answer is lost, the game would send the result again, and it would count twice.
void Connection::sendMinigameResult(const rt::Value& report, std::function<void()> removeFromSave) {
    // Until the request has ended, `sendMinigameResults` does not send the same result again.
    reportsInQueue.push(report);
    const auto removeFromQueue = [report] { removeReport(reportsInQueue, report); };

    // Called when the server has answered.
    const auto answered = [removeFromQueue](const rt::Value& answer) {
        removeFromQueue();
        const auto ignoreRefusal = [](bool) {}; // the player can do nothing about it
        parseMiner(answer, ignoreRefusal);      // updates the game
    };

    sendCommand(COMMAND_END_MINER_GAME, report,
                {.onAnswer = answered, .onRefused = removeFromQueue, .onFailed = removeFromQueue, .onSent = removeFromSave});
}

// The player buys a hint in the mini-game. Calls `callback` if the server has sold the hint.
void Connection::getTipMiner(OwnedCallback<> callback) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered

    // Called when the server has answered, or if it does not answer.
    const auto onEnded = [unblockScreen, callback](bool isBought) {
        unblockScreen();
        if (isBought) return callback();
        showFailure();
        enableButtons(); // the player can try it again
    };

    buyInMinigame(COMMAND_BUY_MINER_HELP, minigameParameters(), MinerManager::costTip, onEnded);
}

// Asks the game server for the current data of the mini-game, for example whether it is enabled. Calls `callback` if the
// server has sent this data.
void Connection::upMinerData(OwnedCallback<> callback) {
    // Send only one request at a time, because the game may call this function every second.
    static bool isRequestRunning = false;
    if (isRequestRunning) return;
    isRequestRunning = true;

    // Called when the server has answered. parseMiner() also stores the new data.
    const auto answered = [callback](const rt::Value& answer) {
        isRequestRunning = false;
        parseMiner(answer, [callback](bool isAccepted) {
            if (isAccepted) callback();
        });
    };

    sendCommand(COMMAND_MINER_UP, {}, {.onAnswer = answered, .onFailed = [] { isRequestRunning = false; }});
}

} // namespace hollyfen
