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

std::weak_ptr<const void> queuedQuestUpload; // valid while a command that uploads the quests is in the queue

} // namespace

void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    updBoosterAfterBuy_ = {};
    updBoosterIsProcessing_ = true;
    const SaveTransaction together;
    const std::string network = PellSocApi::network();
    const rt::Value save = load();
    const bool wasOwned = SaveRecord::spendBooster(save, idBooster);
    Connection::save(save);
    applyLocalAnswer(network, SaveRecord::selectMembers(save, {"user_boosters"}));

    // The server removes the booster when the game reports its use. If the save is uploaded before this report, the uploaded save
    // must still contain the booster. Otherwise the server would remove two boosters instead of one.
    if (wasOwned) unreportedBoosterUses[network].push_back(idBooster);
    const OneTimeCallback markAsReported([network, idBooster, wasOwned] {
        std::vector<int>& uses = unreportedBoosterUses[network];
        if (wasOwned) uses.erase(std::ranges::find(uses, idBooster));
    });
    const auto end = [callback](bool isAccepted) {
        callback(isAccepted);
        updBoosterIsProcessing_ = false;
        std::exchange(updBoosterAfterBuy_, {})(); // if the player has tapped another booster in the meantime, handles this tap
    };
    const auto endWithoutServer = [end, markAsReported, network](bool isAccepted) {
        checkSocNetLost(network); // the next command then uploads the save, which no longer contains the booster
        markAsReported();
        end(isAccepted);
    };
    // Without an answer, the use counts as accepted, because the booster is already removed from the save.
    const OneTimeCallback acceptWithoutServer([endWithoutServer] { endWithoutServer(true); });
    const auto answered = [end, markAsReported, acceptWithoutServer](const rt::Value& answer) {
        // If the answer contains no list of boosters, it is unknown whether the server has removed the booster.
        if (answer.has("user_boosters")) markAsReported();
        if (!applyResponseIfComplete(answer, {"user_boosters"})) return acceptWithoutServer();
        acceptWithoutServer.cancel();
        end(true);
    };
    const auto refused = [endWithoutServer] { endWithoutServer(false); };
    if (PellSocApi::isNO())
        acceptWithoutServer();
    else
        checkNetwork([=](bool isReachable) {
            if (!isReachable) return acceptWithoutServer();
            sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                        {.onAnswer = answered, .onRefused = refused, .onFailed = acceptWithoutServer, .boosterId = idBooster});
        });

    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// Called if the server has not confirmed the report that `updateBooster` has sent.
void Connection::reportBoosterUse(int idBooster, OwnedCallback<> onEnded) {
    if (!isOnline() || PellSocApi::isNO()) return onEnded();
    // If the server has received both reports, it has removed two boosters instead of one. So ignore its list of boosters, and
    // mark the save as changed (`checkSocNetLost`). The next command then uploads the save, which contains the right number of
    // boosters.
    const auto answered = [onEnded](rt::Value answer) {
        answer.remove("user_boosters");
        checkSocNetLost();
        parseResponse(answer);
        onEnded();
    };
    // When the failure is reported, the player may have switched to another account. So remember the social network.
    const auto failed = [onEnded, network = PellSocApi::network()] {
        checkSocNetLost(network);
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

// Uploads all quests of the player to the game server.
void Connection::questsAll() {
    // Only the command's callback owns `upload`. So `queuedQuestUpload` expires when the command has ended, which tells
    // `uploadQuestsIfNeeded` that no upload is in the queue.
    const auto upload = std::make_shared<const int>();
    queuedQuestUpload = upload;
    const auto answered = [upload](const rt::Value& answer) {
        // After the answer to the newest upload, the server knows all quests. So remove the mark for unsent changes from the
        // save.
        const bool isNewestUpload = upload == queuedQuestUpload.lock();
        if (isNewestUpload && !answer["error"].exists()) {
            rt::Value save = load();
            save.remove(Quests::UNSENT_CHANGES_KEY);
        }
        parseResponse(answer);
    };
    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered}); // `commandRecord` adds the quests to this command
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    const bool isUploadQueued = !queuedQuestUpload.expired();
    if (!PellSocApi::isNO() && !isUploadQueued && load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean()) questsAll();
}

} // namespace hollyfen
