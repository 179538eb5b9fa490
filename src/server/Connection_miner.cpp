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

rt::Value queuedReports = rt::Value::list(); // reports whose commands are running or waiting in the queue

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

constexpr auto doNothing = [] {};

// Calls `refused` if the answer contains an error, otherwise `callback`. Then applies the answer.
void parseMiner(const rt::Value& answer, const std::function<void()>& callback = doNothing,
                const std::function<void()>& refused = doNothing) {
    Log::i("Miner response :", Log::shortenedJson(answer));
    rt::runGuarded("callback of a mini-game command", [&] {
        const bool isRefused = showAndRemoveError(answer);
        isRefused ? refused() : callback();
    });
    Connection::parseResponse(answer);
}

} // namespace

// The player opens the mini-game. Asks the server for the mini-game's data, and calls `callback` when the data has arrived.
void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook(); // shows the spinner
    MinerManager::instance().isStarting = true;
    topMinerCallback_ = std::move(callback); // `parseResponse` calls this callback if the answer contains "miner_data"
    const auto answered = [](const rt::Value& answer) {
        showAndRemoveError(answer); // even an answer with an error can contain data that the game must store
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) onErrorGetTop();
    };
    const auto failed = [] {
        // Show no message if the player has cancelled the start of the mini-game.
        if (MinerManager::instance().isStarting) NetworkChecker::showNoNetwork();
        onErrorGetTop();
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

void Connection::startMinerGame(int difficulty, OwnedCallback<> callback, OwnedCallback<> failed) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered
    const bool hasUsedFreeGame = MinerManager::onStartGame();
    const auto started = [unblockScreen, callback] {
        unblockScreen();
        callback();
    };
    const auto notStarted = [unblockScreen, failed, hasUsedFreeGame] {
        showNoNetworkUnlessErrorIsShown();
        if (hasUsedFreeGame) ++MinerManager::freeGames;
        unblockScreen();
        failed();
    };
    rt::Value game = minigameParameters();
    game.set("type", difficulty);
    const auto answered = [started, notStarted](const rt::Value& answer) { parseMiner(answer, started, notStarted); };
    // A refusal costs nothing. But if the answer is lost, the server may have taken gold, which the player then gets back.
    sendCommand(COMMAND_START_MINER_GAME, game,
                {.onAnswer = answered,
                 .onRefused = notStarted,
                 .onFailed = restoreGoldThen(notStarted),
                 .price = MinerManager::costGame});
}

std::function<void()> Connection::restoreGoldThen(std::function<void()> failed) {
    return [failed = std::move(failed), network = PellSocApi::network()] {
        checkSocNetLost(network); // the next command then restores the gold, if the server has taken it without answering
        failed();
    };
}

void Connection::endMinerGame(int status, const rt::Value& results) {
    rt::Value report = results.copy(), save = load();
    report.set("status", status);
    MinerManager::addStars(results["stars"].integer());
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
        if (!containsReport(queuedReports, report)) sendMinerReport(report, unsentReports);
}

// Sends the result of one mini-game (`report`) to the server. `unsentReports`: the list in the save that contains `report`.
void Connection::sendMinerReport(const rt::Value& report, const rt::Value& unsentReports) {
    queuedReports.push(report); // until the command has ended, `sendMinerReports` does not queue this report again
    // The server may count the result without answering. So remove the report as soon as it is sent, and never send it again.
    const auto sent = [report, unsentReports] {
        removeReport(unsentReports, report);
        SaveTransaction::write();
    };
    const auto failed = [report] { removeReport(queuedReports, report); };
    const auto answered = [report](const rt::Value& answer) {
        removeReport(queuedReports, report);
        parseMiner(answer);
    };
    sendCommand(COMMAND_END_MINER_GAME, report, {.onAnswer = answered, .onFailed = failed, .onSent = sent});
}

// The player buys a hint in the mini-game. The server can refuse this with an error message or with the single word "error".
void Connection::getTipMiner(OwnedCallback<> callback) {
    const OneTimeCallback unblockScreen = blockScreen(); // shows a spinner until the server has answered
    const auto bought = [unblockScreen, callback] {
        unblockScreen();
        callback();
    };
    const auto notBought = [unblockScreen] { // the server has refused the purchase, or has not answered
        unblockScreen();
        showNoNetworkUnlessErrorIsShown();
        enableButtons();
    };
    const auto answered = [bought, notBought](const rt::Value& answer) { parseMiner(answer, bought, notBought); };
    // A refusal costs nothing. But if the answer is lost, the server may have taken gold, which the player then gets back.
    sendCommand(
        COMMAND_BUY_MINER_HELP, minigameParameters(),
        {.onAnswer = answered, .onRefused = notBought, .onFailed = restoreGoldThen(notBought), .price = MinerManager::costTip});
}

// Asks the game server for the current data of the mini-game, for example whether it is enabled. Sends only one request at a
// time, because the game may call this function every second.
void Connection::upMinerData(OwnedCallback<> callback) {
    static bool isRequestRunning = false;
    if (isRequestRunning) return;
    isRequestRunning = true;
    const auto answered = [callback](const rt::Value& answer) {
        isRequestRunning = false;
        parseMiner(answer, callback);
    };
    sendCommand(COMMAND_MINER_UP, {}, {.onAnswer = answered, .onFailed = [] { isRequestRunning = false; }});
}

} // namespace hollyfen
