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

// Adds `value` to the list until the returned function is called.
OneTimeCallback addTemporarily(std::vector<int>& list, int value) {
    list.push_back(value);
    return OneTimeCallback([&list, value] { list.erase(std::ranges::find(list, value)); });
}

// Must be called if the save on this device differs from the server's data. The next command then uploads the save.
void markSaveAsChanged(const std::string& network = {}) { Connection::checkSocNetLost(network); }

// Identifies an upload of the quests. Only the callback of the upload's command owns this object, so the object exists as long as
// the command is running or waiting in the queue.
struct QuestUpload {};
std::weak_ptr<const QuestUpload> newestQuestUpload;

} // namespace

// The player uses a booster, an item that helps in a level. Removes the booster from the player's save, and tells the server.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    // Until the server has answered, a tap on another booster has to wait. The game then stores the tap in `updBoosterAfterBuy_`.
    updBoosterIsProcessing_ = true;
    updBoosterAfterBuy_ = {};
    const auto onReported = [callback](bool isAccepted) {
        callback(isAccepted);
        updBoosterIsProcessing_ = false;
        const OwnedCallback<> handleWaitingTap = std::exchange(updBoosterAfterBuy_, {});
        if (handleWaitingTap) handleWaitingTap();
    };

    const SaveTransaction together;
    const rt::Value save = load();                                   // not a copy: `spendBooster` changes the player's save
    const bool wasOwned = SaveRecord::spendBooster(save, idBooster); // false if the save did not contain this booster
    Connection::save(save);
    applyLocalAnswer(PellSocApi::network(), SaveRecord::selectMembers(save, {"user_boosters"})); // updates the screen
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

// The player has used a booster, which is already removed from the save on this device. Tells the game server, which then removes
// the booster from the player's account.
void Connection::reportBoosterUse(int idBooster, bool wasOwned, std::function<void(bool isAccepted)> onEnded) {
    const std::string network = PellSocApi::network();
    // While a use is in this list, uploaded saves still contain the booster. Otherwise the server would remove two boosters.
    const OneTimeCallback removeFromList =
        wasOwned ? addTemporarily(unreportedBoosterUses[network], idBooster) : OneTimeCallback({});
    const auto letNextUploadRemoveBooster = [network, removeFromList] {
        markSaveAsChanged(network); // must be called first, because it reads the list
        removeFromList();
    };

    const OneTimeCallback failed([letNextUploadRemoveBooster, onEnded] {
        letNextUploadRemoveBooster();
        onEnded(true); // the player may use the booster without the server
    });
    const auto refused = [letNextUploadRemoveBooster, onEnded] {
        letNextUploadRemoveBooster();
        onEnded(false);
    };
    const auto answered = [removeFromList, failed, onEnded](const rt::Value& answer) {
        const bool hasServerRemovedBooster = answer.has("user_boosters");
        if (hasServerRemovedBooster) removeFromList();
        const bool isApplied = applyResponseOrCall(answer, {"user_boosters"}, failed);
        if (isApplied) onEnded(true);
    };
    checkNetwork([=](bool isReachable) {
        if (!isReachable) return failed();
        sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                    {.onAnswer = answered, .onRefused = refused, .onFailed = failed, .boosterId = idBooster});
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

// The player's quests have changed. Sends all quests to the game server.
void Connection::questsAll() {
    // Before each command, `sendCommand` calls this function if no upload of the changed quests is queued. So store this upload
    // as queued first. Otherwise `sendCommand` would call this function again and again.
    const auto thisUpload = std::make_shared<const QuestUpload>();
    newestQuestUpload = thisUpload;
    const auto answered = [thisUpload](const rt::Value& answer) {
        const bool haveQuestsChangedAgain = thisUpload != newestQuestUpload.lock(); // another upload is then queued
        const bool hasServerAllQuests = !haveQuestsChangedAgain && !answer["error"].exists();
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
