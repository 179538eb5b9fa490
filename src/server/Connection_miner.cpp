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
//
// The request can end in four ways:
// - The data arrives. parseResponse() stores it and calls `callback`.
// - The server answers without the data, for example with an error message, which the player then sees.
// - There is no answer. The player sees a message that there is no connection.
// - The player cancels the request with the back key. They see no message.
void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook(); // shows the spinner

    // This flag is true while the game waits for the data. It becomes false when the request has ended, or when the player
    // cancels it.
    MinerManager::instance().isStarting = true;

    // Store the callback for parseResponse(), which calls it when it finds the mini-game's data in an answer.
    topMinerCallback_ = std::move(callback);

    // Called if the mini-game cannot open. Hides the spinner, forgets the callback, and sets the flag to false.
    const auto giveUp = &Connection::onErrorGetTop;

    // Called when the server has answered.
    const auto answered = [giveUp](const rt::Value& answer) {
        showAndRemoveError(answer); // does nothing if the answer contains no error message

        // Store everything that the answer contains. If it contains the mini-game's data, this also opens the mini-game.
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) giveUp();
    };

    // Called if there is no answer. This also happens if the player has cancelled the request. They then need no message.
    const auto failed = [giveUp] {
        const bool hasPlayerCancelled = !MinerManager::instance().isStarting;
        if (!hasPlayerCancelled) NetworkChecker::showNoNetwork();
        giveUp();
    };

    // Send the request. One of the two functions above is called at its end.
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
            showNoNetworkUnlessErrorIsShown();
            if (hasUsedFreeGame) ++MinerManager::freeGames; // the player gets the free game back
            unblockScreen();
            failed();
        }
    };

    // Ask the server to start the game.
    rt::Value game = minigameParameters();
    game.set("type", difficulty);

    // The server also counts the player's free games. It takes gold only if no free game is left. So `highestPrice` is not what
    // the player pays now, but the most that the server can take. The game needs this number only if the server's answer is lost.
    const int highestPrice = MinerManager::costGame;
    buyInMinigame(COMMAND_START_MINER_GAME, game, highestPrice, onEnded);
}

// The player buys something in the mini-game, for example a hint. Asks the server for it (`command`). The server takes the gold.
// The gold on this device changes only when the server has answered.
//
// At the end, calls `onEnded`:
// - with true if the player gets what they wanted
// - with false if the server has refused this, or has not answered
void Connection::buyInMinigame(const char* command, const rt::Value& parameters, int price,
                               std::function<void(bool isAccepted)> onEnded) {
    // Called when the server has answered. parseMiner() calls `onEnded`. Then it copies the player's remaining gold from the
    // answer into the save.
    const auto answered = [onEnded](const rt::Value& answer) { parseMiner(answer, onEnded); };

    // Called if the server has refused the command without any message. The player has paid nothing.
    const auto refused = [onEnded] { onEnded(false); };

    // Called if there is no answer. The server may have taken the gold, but the player does not get what they wanted. So they
    // must get the gold back. The save on this device still contains it. The next command uploads this save, and the server then
    // has the gold again, too.
    const auto failed = [onEnded, network = PellSocApi::network()] {
        uploadSaveWithNextCommand(network);
        onEnded(false);
    };

    // Send the command. `price` takes no gold. If the answer is lost, it tells the game how much gold the server may have taken.
    sendCommand(command, parameters, {.onAnswer = answered, .onRefused = refused, .onFailed = failed, .price = price});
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

// The player has ended a mini-game. Sends its result, `report`, to the server. The server must never get the same result twice,
// because it would count the player's stars twice.
//
// Two lists contain results:
// - `reportsInSave` is a part of the player's save. It contains the results that still have to be sent, even after a restart.
// - `reportsInQueue` contains the results for which a command is running or waiting. The game does not send them again meanwhile.
void Connection::sendMinerReport(const rt::Value& report, const rt::Value& reportsInSave) {
    reportsInQueue.push(report);
    const auto leaveQueue = [report] { removeReport(reportsInQueue, report); };

    // Called first, when the request leaves the device. From now on, the server may have the result. So remove it from the save.
    // The game then never sends it again, even if no answer arrives.
    const auto onSent = [report, reportsInSave] {
        removeReport(reportsInSave, report);
        SaveTransaction::write(); // writes the save to the disk
    };

    // Called when the server has answered. parseMiner() updates the game with the answer, or shows the server's error message.
    const auto onAnswer = [leaveQueue](const rt::Value& answer) {
        leaveQueue();
        const auto ignoreRefusal = [](bool) {}; // the player can do nothing about it
        parseMiner(answer, ignoreRefusal);
    };

    // Send the command. If there is no answer, `leaveQueue` is called. If the request has not even left the device, the result is
    // still in the save, and the game sends it again later.
    sendCommand(COMMAND_END_MINER_GAME, report, {.onAnswer = onAnswer, .onFailed = leaveQueue, .onSent = onSent});
}

// The player buys a hint in the mini-game. Calls `callback` if the server has sold the hint.
void Connection::getTipMiner(OwnedCallback<> callback) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered

    // Called when the server has answered, or if it does not answer.
    const auto onEnded = [unblockScreen, callback](bool isBought) {
        unblockScreen();
        if (isBought) return callback();
        showNoNetworkUnlessErrorIsShown();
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
