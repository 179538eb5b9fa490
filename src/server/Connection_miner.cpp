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

bool containsReport(const rt::Value& reports, const rt::Value& report) {
    return std::ranges::any_of(reports.items(), [&report](const rt::Value& each) { return each.isSameObject(report); });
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

// If the server has refused a command with an error message, this message is still on the screen. `showNoNetwork` then shows
// nothing.
void showNoNetworkUnlessErrorIsShown() { NetworkChecker::showNoNetwork(); }

// Applies the server's answer to a command of the mini-game, which older names call the miner. First tells the caller whether the
// server has accepted the command.
void parseMiner(const rt::Value& answer, const std::function<void(bool isAccepted)>& callback) {
    Log::i("Miner response :", Log::shortenedJson(answer));
    rt::runGuarded("callback of a mini-game command", [&] {
        const bool isRefused = showAndRemoveError(answer);
        callback(!isRefused);
    });
    Connection::parseResponse(answer);
}

} // namespace

// The player opens the mini-game. Asks the server for the mini-game's data, and then calls `callback`, which opens the mini-game.
void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook(); // shows the spinner
    MinerManager::instance().isStarting = true;     // until the request has ended, or until the player cancels it
    topMinerCallback_ = std::move(callback);        // `parseResponse` calls it if the answer contains the data
    const auto giveUp = &Connection::onErrorGetTop; // hides the spinner, and forgets the callback
    const auto answered = [giveUp](const rt::Value& answer) {
        showAndRemoveError(answer); // even an answer with an error can contain data that the game must store
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) giveUp();
    };
    const auto failed = [giveUp] {
        const bool hasPlayerCancelled = !MinerManager::instance().isStarting; // `discardStartingMinesweeper` sets it to false
        if (!hasPlayerCancelled) NetworkChecker::showNoNetwork();
        giveUp();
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

// The player starts the mini-game, which costs gold or a free game. Calls `callback` if the server has accepted this, otherwise
// `failed`.
void Connection::startMinerGame(int difficulty, OwnedCallback<> callback, OwnedCallback<> failed) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered
    const bool hasUsedFreeGame = MinerManager::onStartGame();
    const auto onEnded = [unblockScreen, callback, failed, hasUsedFreeGame](bool isStarted) {
        if (isStarted) {
            unblockScreen();
            callback();
        } else {
            showNoNetworkUnlessErrorIsShown();
            if (hasUsedFreeGame) ++MinerManager::freeGames; // the player gets the free game back
            unblockScreen();
            failed();
        }
    };
    rt::Value game = minigameParameters();
    game.set("type", difficulty);
    const int highestPrice = MinerManager::costGame; // the server takes no gold for a free game
    buyInMinigame(COMMAND_START_MINER_GAME, game, highestPrice, onEnded);
}

// Sends a command for which the server takes gold. `onEnded` gets true if the server has accepted the command.
void Connection::buyInMinigame(const char* command, const rt::Value& parameters, int price,
                               std::function<void(bool isAccepted)> onEnded) {
    const auto answered = [onEnded](const rt::Value& answer) { parseMiner(answer, onEnded); };
    const auto refused = [onEnded] { onEnded(false); };
    const auto failed = [onEnded, network = PellSocApi::network()] {
        // The server may have taken the gold without answering. The save still contains this gold, so the upload gives it back.
        uploadSaveWithNextCommand(network);
        onEnded(false);
    };
    sendCommand(command, parameters, {.onAnswer = answered, .onRefused = refused, .onFailed = failed, .price = price});
}

// The player has won or lost the mini-game. Stores the result in the save, and then sends it to the server. `status`:
// `MinerManager::STATUS_WIN` or `STATUS_FAIL`.
void Connection::endMinerGame(int status, const rt::Value& results) {
    rt::Value report = results.copy(), save = load();
    report.set("status", status);
    MinerManager::addStars(results["stars"].integer()); // updates only the list of the best players, not the save
    rt::Value reports = save[unsentReportsKey];
    reports.push(report);
    save.set(unsentReportsKey, reports);
    Connection::save(save);
    sendMinerReports();
}

// Sends the results of the mini-game that are still in the save.
void Connection::sendMinerReports() {
    const bool isLoginMissing = !PellSocApi::isNO() && getUserID() == "0";
    if (!isOnline() || isLoginMissing) return;
    const rt::Value unsentReports = load()[unsentReportsKey]; // the list in the save, from which sent reports are removed
    const rt::Value::Items reports = unsentReports.items();   // a copy, which stays complete during the loop
    for (const rt::Value& report : reports)
        if (!containsReport(reportsInQueue, report)) sendMinerReport(report, unsentReports);
}

// Sends the result of one mini-game to the server. `reportsInSave`: the list in the player's save with all results that must
// still be sent.
void Connection::sendMinerReport(const rt::Value& report, const rt::Value& reportsInSave) {
    reportsInQueue.push(report); // until the command has ended, the game does not send the same result a second time
    const auto leaveQueue = [report] { removeReport(reportsInQueue, report); };

    // Called first, when the request leaves the device. From then on, the result must never be sent again.
    const auto onSent = [report, reportsInSave] {
        removeReport(reportsInSave, report);
        SaveTransaction::write();
    };
    // Called when the server has answered.
    const auto onAnswer = [leaveQueue](const rt::Value& answer) {
        leaveQueue();
        const auto ignoreRefusal = [](bool) {}; // `parseMiner` shows the error message, and nothing else is needed
        parseMiner(answer, ignoreRefusal);
    };
    sendCommand(COMMAND_END_MINER_GAME, report, {.onAnswer = onAnswer, .onFailed = leaveQueue, .onSent = onSent});
}

// The player buys a hint in the mini-game. Calls `callback` if the server has sold the hint.
void Connection::getTipMiner(OwnedCallback<> callback) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered
    const auto onEnded = [unblockScreen, callback](bool isBought) {
        unblockScreen();
        if (isBought) return callback();
        showNoNetworkUnlessErrorIsShown();
        enableButtons(); // the player can try it again
    };
    buyInMinigame(COMMAND_BUY_MINER_HELP, minigameParameters(), MinerManager::costTip, onEnded);
}

// Asks the game server for the current data of the mini-game, for example whether it is enabled. Sends only one request at a
// time, because the game may call this function every second.
void Connection::upMinerData(OwnedCallback<> callback) {
    static bool isRequestRunning = false;
    if (isRequestRunning) return;
    isRequestRunning = true;
    const auto answered = [callback](const rt::Value& answer) {
        isRequestRunning = false;
        parseMiner(answer, [callback](bool isAccepted) {
            if (isAccepted) callback();
        });
    };
    sendCommand(COMMAND_MINER_UP, {}, {.onAnswer = answered, .onFailed = [] { isRequestRunning = false; }});
}

} // namespace hollyfen
