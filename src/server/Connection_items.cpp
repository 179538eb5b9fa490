#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "level/BubbleMain.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

using Quests = QuestMobileLocalStorage;

// A clearer name for this callback. If the player taps a booster while the use of another booster is being reported, the callback
// handles this tap after the report.
OwnedCallback<>& handlePostponedTap = Connection::updBoosterAfterBuy_;

// Must be called if the save on this device differs from the server's data. The next command then uploads the save.
void markSaveAsChanged(const std::string& network = {}) { Connection::checkSocNetLost(network); }

// Identifies an upload of the quests. Only the callback of the upload's command owns this object, so the object exists as long as
// the command is running or waiting in the queue.
struct QuestUpload {};
std::weak_ptr<const QuestUpload> newestQuestUpload;

} // namespace

// Called when the player uses a booster. Removes the booster from the save, and reports the use to the server.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    handlePostponedTap = {}; // is set if the player taps another booster before the use is reported
    updBoosterIsProcessing_ = true;
    const SaveTransaction together;
    const rt::Value save = load();                                   // not a copy: `spendBooster` changes the player's save
    const bool wasOwned = SaveRecord::spendBooster(save, idBooster); // false if the save did not contain this booster
    Connection::save(save);
    applyLocalAnswer(PellSocApi::network(), SaveRecord::selectMembers(save, {"user_boosters"})); // updates the screen

    const auto onReported = [callback](bool isAccepted) {
        callback(isAccepted);
        updBoosterIsProcessing_ = false;
        std::exchange(handlePostponedTap, {})();
    };
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        markSaveAsChanged();
        onReported(true); // there is nothing to report for a guest
    } else {
        reportBoosterUse(idBooster, wasOwned, onReported);
    }

    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// Tells the game server that the player has used a booster. The server then removes this booster from the account.
void Connection::reportBoosterUse(int idBooster, bool wasOwned, std::function<void(bool isAccepted)> onEnded) {
    const std::string network = PellSocApi::network();
    // Until the server has removed the booster, each uploaded save must still contain it. Otherwise the server would remove two
    // boosters instead of one.
    if (wasOwned) unreportedBoosterUses[network].push_back(idBooster);
    // Each of the functions below calls `endUnreportedUse` before `onEnded`.
    const OneTimeCallback endUnreportedUse([network, idBooster, wasOwned] {
        std::vector<int>& uses = unreportedBoosterUses[network];
        if (wasOwned) uses.erase(std::ranges::find(uses, idBooster));
    });
    const auto endWithoutServer = [=](bool isAccepted) {
        markSaveAsChanged(network); // the next command then uploads the save, which no longer contains the booster
        endUnreportedUse();
        onEnded(isAccepted);
    };
    // Without an answer, the use counts as accepted, because the booster is already removed from the save.
    const OneTimeCallback acceptWithoutServer([endWithoutServer] { endWithoutServer(true); });
    const auto refused = [endWithoutServer] { endWithoutServer(false); }; // the player does not get the used booster back
    const auto answered = [=](const rt::Value& answer) {
        if (answer.has("user_boosters")) endUnreportedUse(); // the server's list no longer contains the booster
        const bool isApplied = applyResponseOrCall(answer, {"user_boosters"}, acceptWithoutServer);
        if (isApplied) onEnded(true);
    };
    checkNetwork([=](bool isReachable) {
        if (!isReachable) return acceptWithoutServer();
        sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                    {.onAnswer = answered, .onRefused = refused, .onFailed = acceptWithoutServer, .boosterId = idBooster});
    });
}

// The game has told the server that the player has used a booster, but the server has not confirmed this. Tells the server again.
void Connection::reportBoosterUseAgain(int idBooster, OwnedCallback<> onEnded) {
    if (!isOnline() || PellSocApi::isNO()) return onEnded();
    // If the server has received both reports, it has removed two boosters instead of one. So ignore its list of boosters. The
    // next command must upload the save, which contains the right number of boosters.
    const auto answered = [onEnded](rt::Value answer) {
        answer.remove("user_boosters");
        markSaveAsChanged();
        parseResponse(answer);
        onEnded();
    };
    // When the failure is reported, the player may have switched to another account. So remember the social network.
    const auto failed = [onEnded, network = PellSocApi::network()] {
        markSaveAsChanged(network);
        onEnded();
    };
    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = answered, .onFailed = failed, .boosterId = idBooster});
}

void Connection::updateAmulet() {
    if (isOnline() && !PellSocApi::isNO()) sendCommand(COMMAND_SEND_USER_BOOSTER);
}

void Connection::updateNewYearAmulet() { sendCommand(COMMAND_UPDATE_NEW_YEAR_AMULET); }
void Connection::openLocation() { sendCommand(COMMAND_OPEN_LOCATION); }
void Connection::syncPlayerData() { sendCommand(COMMAND_UP); }
void Connection::sendPacksCommand(const rt::Value& action) { sendCommand(COMMAND_PACKS, action); }
// Reports that the current level becomes easier for the player, see `EasementManager`. The server calls this a relief.
void Connection::enableEasement() { sendCommand(COMMAND_ENABLE_USER_RELIEF); }

void Connection::trackEvent(const std::string& name) { sendCommand(COMMAND_TRACK_EVENT, rt::Value::record({{"evt", name}})); }

void Connection::sendPermissionData(const rt::Value& permission) { sendCommand(COMMAND_SET_COMPLETED_FB_PERM, permission); }

// -- quests

// Uploads all quests of the player to the game server. Called after each change of the quests.
void Connection::questsAll() {
    const auto thisUpload = std::make_shared<const QuestUpload>();
    newestQuestUpload = thisUpload; // before `sendCommand`, which would otherwise start the same upload again
    const auto answered = [thisUpload](const rt::Value& answer) {
        const bool isNewest = thisUpload == newestQuestUpload.lock(); // false: a newer upload with later changes is queued
        const bool hasServerAllQuests = isNewest && !answer["error"].exists();
        if (hasServerAllQuests) load().remove(Quests::UNSENT_CHANGES_KEY); // changes the player's save; `load` returns no copy
        parseResponse(answer);
    };
    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered}); // `commandRecord` adds the quests to this command
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    const bool isGuest = PellSocApi::isNO(), isUploadQueued = !newestQuestUpload.expired();
    if (isGuest || isUploadQueued) return;
    const bool hasUnsentChanges = load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean();
    if (hasUnsentChanges) questsAll();
}

} // namespace hollyfen
