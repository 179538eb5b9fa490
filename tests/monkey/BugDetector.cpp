#include "monkey/BugDetector.h"

#include "app/Display.h"
#include "base/log/Log.h"
#include "base/log/Logger.h"
#include "level/balls/BaseBall.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/MinerField.h"
#include "monkey/Sight.h"
#include "play/PlayedLevel.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <fstream>

namespace monkey {
namespace {

using namespace hollyfen;

// The monkey is this program, which plays the game at random. If the game has ignored touches for `hangSuspicionSeconds`, the
// monkey suspects that the game hangs. Until the game reacts again, the monkey only touches the screen. After `maxHangSeconds`,
// the monkey reports a bug. This second limit is so high because the field of a won level can ignore touches for two minutes.
constexpr double hangSuspicionSeconds = 5, maxHangSeconds = 180;
constexpr double maxSecondsWithoutChange = 400;

// Errors that the game may write to its log if the simulated servers have failed.
constexpr std::string_view expectedErrors[] = {
    "[ServerLoader] failed",
    "[Connection] the server answered with an error",
    "[Connection] COMMAND_END_GAME Error",
    "FriendRequest ERROR",
    "MMConnect::onComplete error",
    "[AssetsLoader] A request failed",
    "[AssetsLoader] The configuration is damaged",
    "[AssetsLoader] The host's file list is damaged",
    "ошибка загрузки",
    "ошибка создания авок друзей", // logged if the game has loaded a friend's score, but not the friend's profile
};

// Shortens a line of the log and removes its digits, so that similar lines are counted together.
std::string normalizedLine(std::string line) {
    constexpr std::size_t longest = 70;
    std::erase_if(line, [](char each) { return each >= '0' && each <= '9'; });
    return "\n   " + line.substr(0, longest);
}

} // namespace

void BugDetector::checkForBugs(double now) {
    now_ = now;
    readLog();
    checkReactions();
    lossDetector_.checkForLosses(now);
}

void BugDetector::readLog() {
    Log::writeBufferToFile();
    std::ifstream log(environment_.driver.options.storageFolder + "/" + Logger::FILE_NAME);
    log.seekg(logPosition_);
    for (std::string line; std::getline(log, line);) {
        logPosition_ += std::ssize(line) + 1;
        const std::string message = line.substr(line.find(' ') + 1);
        if (message.starts_with("W: No text named") && !environment_.wereServersBroken())
            throw FoundBug("a text is missing: " + line);
        if (message.starts_with("W: Atlas") && !environment_.wereServersBroken()) throw FoundBug("a picture is missing: " + line);
        if (message.starts_with("W:")) incrementCount(memory_["warnings"], normalizedLine(message));
        if (!message.starts_with("E:")) continue;
        const auto isMeant = [&](std::string_view complaint) { return message.find(complaint) != std::string::npos; };
        if (!std::ranges::any_of(expectedErrors, isMeant) || !environment_.wereServersBroken())
            throw FoundBug("the game has logged an error: " + line);
    }
}

// -- reactions to touches

bool BugDetector::suspectsHang() const { return now_ - lastReadyTime_ > hangSuspicionSeconds; }

bool BugDetector::isWaitingForPlayer() const {
    if (!environment_.driver.fakeDevice.systemServices->alerts.empty() || environment_.driver.fakeDevice.webView->isShown)
        return true;
    if (sight::isLoading()) return false;
    if (HelperHF::onScreen || sight::canOpenMineCell()) return true;
    if (Dialog::createdDialogs().empty() && Display::isMinesweeperGame()) return false;
    if (Dialog::createdDialogs().empty() && Display::isGame()) {
        if (!sight::canMakeMove()) return false;
        const auto moves = LevelPlayer().possibleMoves();
        return moves.empty() || sight::findTouchPoint(*LevelPlayer().field().getBallByPosition(moves[0].column, moves[0].row));
    }
    return std::ranges::any_of(sight::touchTargets(), &sight::TouchTarget::isButton);
}

void BugDetector::checkReactions() {
    std::string view = sight::windowNamesText();
    if (LevelPlayer::hasLevel()) view += LevelPlayer().pieceCodes();
    if (MinesweeperManager::activeGame()) view += std::to_string(MinesweeperManager::field()->openedCell());
    if (std::exchange(lastScreenText_, view) != view) lastChangeTime_ = now_;
    // Do not call isWaitingForPlayer() every time, because it is slow.
    if (now_ - lastReadyTime_ > hangSuspicionSeconds / 3 && isWaitingForPlayer()) lastReadyTime_ = now_;
    if (now_ - lastReadyTime_ > maxHangSeconds)
        throw FoundBug("the screen does not react to touches: " + sight::windowNamesText());
    if (now_ - lastChangeTime_ > maxSecondsWithoutChange)
        throw FoundBug("the screen stays the same whatever the player does: " + sight::windowNamesText());
}

} // namespace monkey
