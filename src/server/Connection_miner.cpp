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
bool showErrorIfRefused(rt::Value answer) {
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
    rt::runGuarded("callback of a mini-game command", [&] { showErrorIfRefused(answer) ? refused() : callback(); });
    Connection::parseResponse(answer);
}

} // namespace

void Connection::getTopMinerGame(OwnedCallback<> callback, bool spinner) {
    if (spinner) LevelLoadingPanel::getInstance().showWithoutCook();
    MinerManager::instance().isStarting = true;
    topMinerCallback_ = std::move(callback);
    const auto answered = [](const rt::Value& answer) {
        showErrorIfRefused(answer);
        if (!parseResponse(answer).has("miner_data")) onErrorGetTop();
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
    LevelLoadingPanel::getInstance().hideWithoutCook();
    MinerManager::instance().isStarting = false;
    HelperHF::CAN_SHOW_QUEST_HELPER = true; // the map's button for the mini-game has set this to false
}

void Connection::discardStartingMinesweeper() {
    onErrorGetTop();
    ServerLoader::getInstance().cancelCurrentLoad();
}

void Connection::startMinerGame(int type, OwnedCallback<> callback, OwnedCallback<> failed) {
    blockScreenUntil(callback, failed);
    const bool isFree = MinerManager::onStartGame();
    const OwnedCallback<> refused(rt::permanentOwner(), [failed, wasFree = isFree] {
        // `showNoNetwork` shows nothing if a banner with the server's error message is still on the screen.
        NetworkChecker::showNoNetwork();
        if (wasFree) ++MinerManager::freeGames;
        failed();
    });
    rt::Value game = tournamentParameters();
    game.set("type", type);
    const auto answered = [callback, refused](const rt::Value& answer) { parseMiner(answer, callback, refused); };
    sendCommand(COMMAND_START_MINER_GAME, game,
                {.onAnswer = answered,
                 .onRefused = refused,
                 .onFailed = goldCommandFailureHandler(refused),
                 .price = MinerManager::costGame});
}

std::function<void()> Connection::goldCommandFailureHandler(OwnedCallback<> failed) {
    return [failed, network = PellSocApi::network()] {
        checkSocNetLost(network);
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
    if (!isOnline() || (!PellSocApi::isNO() && getUserID() == "0")) return;
    rt::Value reports = load()[unsentReportsKey];
    for (const rt::Value& report : rt::Value::Items(std::as_const(reports).items())) {
        const auto isIt = [report](const rt::Value& other) { return other.isSameObject(report); };
        if (std::ranges::any_of(queuedReports, isIt)) continue;
        queuedReports.push_back(report);
        const auto ended = [isIt] { std::erase_if(queuedReports, isIt); };
        const auto answered = [ended](const rt::Value& answer) {
            ended();
            parseMiner(answer);
        };
        const auto sent = [isIt, reports]() mutable {
            std::erase_if(reports.items(), isIt);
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
    blockScreenUntil(callback, failed);
    const auto answered = [callback, failed](const rt::Value& answer) { parseMiner(answer, callback, failed); };
    sendCommand(COMMAND_BUY_MINER_HELP, tournamentParameters(),
                {.onAnswer = answered,
                 .onRefused = failed,
                 .onFailed = goldCommandFailureHandler(failed),
                 .price = MinerManager::costTip});
}

// Sends only one request at a time, because the game may call this function every second.
void Connection::upMinerData(OwnedCallback<> callback) {
    static bool underWay = false;
    if (std::exchange(underWay, true)) return;
    const auto answered = [callback](const rt::Value& answer) {
        underWay = false;
        parseMiner(answer, callback);
    };
    sendCommand(COMMAND_MINER_UP, {}, {.onAnswer = answered, .onFailed = [] { underWay = false; }});
}

} // namespace hollyfen
