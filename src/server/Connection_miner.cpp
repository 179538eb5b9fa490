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

// The server must know for which tournament the mini-game counts.
rt::Value minigameParameters() { return rt::Value::record({{"miner_type", MinerManager::miner_type}}); }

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
// has arrived. The player can cancel the request with the back key (`discardStartingMinesweeper`).
void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook(); // shows the spinner
    MinerManager::instance().isStarting = true; // until the request has ended, or the player has cancelled it
    topMinerCallback_ = std::move(callback);    // parseResponse() calls it when an answer contains the mini-game's data

    // Called when the server has answered.
    const auto answered = [](const rt::Value& answer) {
        showAndRemoveError(answer); // does nothing if the answer contains no error message
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) onErrorGetTop(); // hides the spinner
    };

    // Called if there is no answer, also if the player has cancelled the request.
    const auto failed = [] {
        const bool hasPlayerCancelled = !MinerManager::instance().isStarting;
        if (!hasPlayerCancelled) NetworkChecker::showNoNetwork();
        onErrorGetTop(); // hides the spinner
    };

    sendCommand(COMMAND_TOP_MINER_GAME, minigameParameters(), {.onAnswer = answered, .onFailed = failed});
}

void Connection::onErrorGetTop() {
    topMinerCallback_ = {};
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
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered

    // If the player has a free game left, use it up now.
    const bool hasUsedFreeGame = MinerManager::onStartGame();

    // Called when the server has answered, or if it does not answer.
    const auto onEnded = [unblockScreen, callback, failed, hasUsedFreeGame](bool isStarted) {
        if (isStarted) {
            unblockScreen();
            callback();
        } else {
            NetworkChecker::showNoNetwork();                // unless the server's error message is still on the screen
            if (hasUsedFreeGame) ++MinerManager::freeGames; // the player gets the free game back
            unblockScreen();
            failed();
        }
    };

    // Ask the server to start the game.
    rt::Value game = minigameParameters();
    game.set("type", difficulty);
    const int priceWithoutFreeGame = MinerManager::costGame; // the server takes this gold only if no free game is left
    buyInMinigame(COMMAND_START_MINER_GAME, game, priceWithoutFreeGame, onEnded);
}

// The player buys something in the mini-game, for example a hint. The server takes the gold, and answers how much is left. At the
// end, calls `onEnded` with true if the player gets what they wanted.
void Connection::buyInMinigame(const char* command, const rt::Value& parameters, int price,
                               std::function<void(bool isAccepted)> onEnded) {
    // Called when the server has answered. Calls `onEnded`, and then updates the player's gold.
    const auto answered = [onEnded](const rt::Value& answer) { parseMiner(answer, onEnded); };

    // Called if the server has refused the command without any message.
    const auto refused = [onEnded] { onEnded(false); };

    // Called if there is no answer. The player then keeps the gold, even if the server has taken it.
    const auto failed = [onEnded, network = PellSocApi::network()] {
        uploadSaveWithNextCommand(network); // the save still contains the gold
        onEnded(false);
    };

    sendCommand(command, parameters, {.onAnswer = answered, .onRefused = refused, .onFailed = failed, .maxPrice = price});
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
    reports.push(report);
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

    // Send each result. Loop over a copy of the list, because a result is removed from the list as soon as it is sent.
    const rt::Value unsentReports = load()[unsentReportsKey];
    for (const rt::Value& report : rt::Value::Items(unsentReports.items()))
        if (!isInQueue(report)) sendMinigameResult(report, unsentReports);
}

// Sends the result of a mini-game, `report`, to the server. `unsentReports` is the list in the player's save that contains the
// result until it is sent.
void Connection::sendMinigameResult(const rt::Value& report, const rt::Value& unsentReports) {
    // Until the request has ended, `sendMinigameResults` does not send the same result again.
    reportsInQueue.push(report);
    const auto onEnded = [report] { removeReport(reportsInQueue, report); };

    // Called when the request leaves the device. Removes the result from the save now, and not only after the answer. Otherwise,
    // the game would send it again if the answer is lost, and the server would count the player's stars twice.
    const auto onSent = [report, unsentReports] {
        removeReport(unsentReports, report);
        SaveTransaction::write(); // writes the save to the disk
    };

    // Called when the server has answered.
    const auto onAnswer = [onEnded](const rt::Value& answer) {
        onEnded();
        const auto ignoreRefusal = [](bool) {}; // the player can do nothing about it
        parseMiner(answer, ignoreRefusal);      // updates the game
    };

    sendCommand(COMMAND_END_MINER_GAME, report, {.onAnswer = onAnswer, .onFailed = onEnded, .onSent = onSent});
}

// The player buys a hint in the mini-game. Calls `callback` if the server has sold the hint.
void Connection::getTipMiner(OwnedCallback<> callback) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered

    // Called when the server has answered, or if it does not answer.
    const auto onEnded = [unblockScreen, callback](bool isBought) {
        unblockScreen();
        if (isBought) return callback();
        NetworkChecker::showNoNetwork(); // unless the server's error message is still on the screen
        enableButtons();                 // the player can try it again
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
