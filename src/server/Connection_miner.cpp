#include "server/Connection.h"

#include "app/Display.h"
#include "base/log/Log.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {
namespace {

// Name of the save's member that contains the results of the mini-game that were not sent to the server yet.
constexpr std::string_view unsentReportsKey = "miner_reports";

std::vector<rt::Value> queuedReports; // results of the mini-game that are waiting in the queue of commands

rt::Value tournamentParameters() { return rt::Value::record({{"miner_type", MinerManager::miner_type}}); }

void enableButtons() {
    if (Display::isMinesweeperGame() && MinesweeperGamePanel::currentInstanse)
        MinesweeperGamePanel::currentInstanse->enableButtons();
}

// Returns true if the answer contains an error. Shows the error in a banner, and removes it from the answer, so that
// `parseResponse` does not open a dialog that blocks the game.
bool takeAndShowError(rt::Value answer) {
    const rt::Value error = answer["error"];
    if (error.isRecord()) {
        answer.remove("error");
        NotificationToaster::getInstance().show(error["error_message"].text(), NotificationToaster::CROSS_MARK);
    }
    return error.exists();
}

// Calls `refused` if the answer contains an error, otherwise `callback`. Then applies the answer.
void parseMiner(const rt::Value& answer, const OwnedCallback<>& callback = {}, const OwnedCallback<>& refused = {}) {
    Log::i("Miner response :", Log::shortenedJson(answer));
    rt::runGuarded("callback of a mini-game command", [&] {
        const bool isRefused = takeAndShowError(answer);
        isRefused ? refused() : callback();
    });
    Connection::parseResponse(answer);
}

} // namespace

void Connection::getTopMinerGame(OwnedCallback<> callback, Spinner spinner) {
    if (spinner == Spinner::Show) LevelLoadingPanel::getInstance().showWithoutCook();
    MinerManager::instance().isStarting = true;
    topMinerCallback_ = std::move(callback); // `parseResponse` calls this callback
    const auto answered = [](const rt::Value& answer) {
        takeAndShowError(answer);
        const bool hasData = parseResponse(answer).has("miner_data");
        if (!hasData) onErrorGetTop();
    };
    const auto failed = [] {
        // Show no message if the player has cancelled the start of the mini-game.
        if (MinerManager::instance().isStarting) NetworkChecker::showNoNetwork();
        onErrorGetTop();
    };
    sendCommand(COMMAND_TOP_MINER_GAME, tournamentParameters(), {.onAnswer = answered, .onFailed = failed});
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
    blockScreenUntilCalled(callback, failed); // shows a spinner, and replaces both callbacks, so that they hide it first
    const bool hasUsedFreeGame = MinerManager::onStartGame();
    const OwnedCallback<> refused(rt::permanentOwner(), [failed, hasUsedFreeGame] {
        // `showNoNetwork` shows nothing if a banner with the server's error message is still on the screen.
        NetworkChecker::showNoNetwork();
        if (hasUsedFreeGame) ++MinerManager::freeGames;
        failed();
    });
    rt::Value game = tournamentParameters();
    game.set("type", difficulty);
    const auto answered = [callback, refused](const rt::Value& answer) { parseMiner(answer, callback, refused); };
    sendCommand(COMMAND_START_MINER_GAME, game,
                {.onAnswer = answered,
                 .onRefused = refused,
                 .onFailed = goldCommandFailureHandler(refused),
                 .price = MinerManager::costGame});
}

std::function<void()> Connection::goldCommandFailureHandler(OwnedCallback<> failed) {
    return [failed, network = PellSocApi::network()] {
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

// Sends the results of the mini-game that are still in the save. Sends each result only once, because the server may have counted
// a result without answering.
void Connection::sendMinerReports() {
    const bool isLoginMissing = !PellSocApi::isNO() && getUserID() == "0";
    if (!isOnline() || isLoginMissing) return;
    const rt::Value listInSave = load()[unsentReportsKey]; // not a copy: if this list changes, the save changes too
    const rt::Value::Items reports = listInSave.items();   // a copy, because `sent` removes the reports from the save
    for (const rt::Value& report : reports) {
        const auto isThisReport = [report](const rt::Value& other) { return other.isSameObject(report); };
        const bool isQueued = std::ranges::any_of(queuedReports, isThisReport);
        if (isQueued) continue;
        queuedReports.push_back(report);
        const auto ended = [isThisReport] { std::erase_if(queuedReports, isThisReport); };
        const auto answered = [ended](const rt::Value& answer) {
            ended();
            parseMiner(answer);
        };
        const auto sent = [isThisReport, unsentReports = rt::Value(listInSave)]() mutable {
            std::erase_if(unsentReports.items(), isThisReport); // also removes the report from the save
            SaveTransaction::write();
        };
        sendCommand(COMMAND_END_MINER_GAME, report, {.onAnswer = answered, .onFailed = ended, .onSent = sent});
    }
}

void Connection::getTipMiner(OwnedCallback<> callback) {
    OwnedCallback<> failed = [] {
        NetworkChecker::showNoNetwork();
        enableButtons();
    };
    blockScreenUntilCalled(callback, failed);
    const auto answered = [callback, failed](const rt::Value& answer) { parseMiner(answer, callback, failed); };
    sendCommand(COMMAND_BUY_MINER_HELP, tournamentParameters(),
                {.onAnswer = answered,
                 .onRefused = failed,
                 .onFailed = goldCommandFailureHandler(failed),
                 .price = MinerManager::costTip});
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
