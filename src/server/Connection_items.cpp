#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "level/BubbleMain.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/OneTimeCallback.h"
#include "server/PlayerSave.h"
#include "server/ServerAnswer.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

using Quests = QuestMobileLocalStorage;

// Adds a used booster to `unreportedUses`, the boosters that the server still has. Call the returned function to remove it again.
// `unreportedUses` must still exist then.
OneTimeCallback rememberUnreportedUse(std::vector<int>& unreportedUses, int id) {
    unreportedUses.push_back(id);
    return OneTimeCallback([&unreportedUses, id] { unreportedUses.erase(std::ranges::find(unreportedUses, id)); });
}

// While the game reports the use of a booster, it postpones the player's tap on another booster. `updBoosterAfterBuy_` then
// handles this tap in `stopPostponingTaps`.
void startPostponingTaps() {
    Connection::updBoosterIsProcessing_ = true;
    Connection::updBoosterAfterBuy_ = {}; // nothing is postponed yet
}

void stopPostponingTaps() {
    Connection::updBoosterIsProcessing_ = false;
    const OwnedCallback<> handleTap = std::exchange(Connection::updBoosterAfterBuy_, {});
    if (handleTap) handleTap();
}

// Removes one booster from the player's save. Returns false if the save does not contain this booster.
bool removeFromSave(int id) {
    const rt::Value save = Connection::load(); // not a copy: `spendBooster` changes the player's save
    const bool wasInSave = PlayerSave::spendBooster(save, id);
    Connection::save(save);
    Connection::parseResponse(PlayerSave::selectMembers(save, {"user_boosters"}).copy()); // updates the screen
    return wasInSave;
}

// A command that sends the player's quests to the game server. The object exists as long as the command is running or waiting in
// the queue, because only the command's callback owns it.
class QuestUpload {
public:
    static std::shared_ptr<const QuestUpload> create() {
        const auto upload = std::make_shared<const QuestUpload>();
        newestUpload_ = upload;
        return upload;
    }
    static bool isQueued() { return !newestUpload_.expired(); }
    // Called when the server has answered.
    void applyAnswer(const rt::Value& answer) const {
        const bool isAccepted = !answer["error"].exists();
        const bool isNewest = newestUpload_.lock().get() == this; // false: the quests have changed again, and are sent once more
        if (isAccepted && isNewest) markQuestsAsSent();
        Connection::parseResponse(answer);
    }

private:
    static void markQuestsAsSent() {
        rt::Value save = Connection::load(); // the save itself, not a copy
        save.remove(Quests::UNSENT_CHANGES_KEY);
    }

    static inline std::weak_ptr<const QuestUpload> newestUpload_;
};

} // namespace

// A booster that the player has used. It is no longer in the save on this device, and the game server must remove it from the
// player's account, too.
struct Connection::BoosterUse {
    // Takes the booster from the save on this device.
    static BoosterUse takeFromSave(int id) {
        const bool wasInSave = removeFromSave(id); // false: the game assumes that the account does not contain it either
        const std::string network = PellSocApi::network();
        return {id, network, wasInSave ? rememberUnreportedUse(unreportedBoosterUses[network], id) : OneTimeCallback(nullptr)};
    }

    // Called when the server has answered, or if it does not answer. If the server has removed the booster from the account, the
    // answer contains the player's remaining boosters. They are then copied into the save.
    void applyAnswer(ServerAnswer& answer) const {
        const bool hasServerRemovedBooster = answer.receivedData.has("user_boosters");
        if (hasServerRemovedBooster) markBoosterAsRemoved();
        const bool isApplied = answer.applyIfContains({"user_boosters"});
        if (!isApplied) uploadSaveWithoutBooster();
    }
    // The next command uploads the save, which no longer contains the booster.
    void uploadSaveWithoutBooster() const {
        // This call must be first, because it reads `unreportedBoosterUses`. The second call removes the booster from this list.
        uploadSaveWithNextCommand(socialNetwork);
        markBoosterAsRemoved();
    }

    int id;
    std::string socialNetwork;
    // Until this function is called, the game remembers that the server still has the booster.
    OneTimeCallback markBoosterAsRemoved;
};

// Called when the player uses a booster, an item that helps in a level. Takes it from the player, and reports this to the server.
// Then calls `callback`, with false if the server has refused the report.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    const SaveTransaction together; // writes all changes of this function to the disk in one step

    // If the player taps another booster before the server has answered, handle this tap only after the answer.
    startPostponingTaps();
    const auto onEnded = [callback](bool isAccepted) {
        callback(isAccepted);
        stopPostponingTaps(); // also handles a postponed tap
    };

    // Take the booster from the player. A guest has no account, but only a save.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        removeFromSave(idBooster);
        uploadSaveWithNextCommand(); // the server has a copy of the save
        onEnded(true);
    } else {
        removeFromSaveAndAccount(idBooster, onEnded);
    }

    // Count the use for the statistics and for the player's quests.
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// The player has used a booster. Removes it from the save on this device, and asks the game server to remove it from the player's
// account, too. Then calls `onEnded`, with false if the server has refused this.
void Connection::removeFromSaveAndAccount(int boosterId, std::function<void(bool isAccepted)> onEnded) {
    const BoosterUse use = BoosterUse::takeFromSave(boosterId);

    // Called when the server has answered. Also called if there is no answer, because the player can use boosters offline.
    const auto onAnswer = [use, onEnded](ServerAnswer& answer) {
        use.applyAnswer(answer);
        const bool isAccepted = !answer.isRefusal;
        onEnded(isAccepted);
    };

    // Ask the server to remove the booster from the account.
    askServerIfReachable(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", boosterId}}), onAnswer);
}

// The player has used a booster, and can use the next one only when the server has answered. Called if this answer does not come.
// Sends the report about the used booster again, and calls `onEnded` when this request has ended.
void Connection::repeatBoosterUseReport(int idBooster, OwnedCallback<> onEnded) {
    const bool isGuest = PellSocApi::isNO(); // a guest has no account on the server
    if (!isOnline() || isGuest) return onEnded();

    // Called when the server has answered. If it does not answer, `answer` is empty.
    const auto onAnswer = [onEnded, network = PellSocApi::network()](rt::Value answer) {
        // The game has reported this use twice, so the server may have removed two boosters. Ignore the server's list of
        // boosters. The next command uploads the right list.
        answer.remove("user_boosters");
        uploadSaveWithNextCommand(network);

        parseResponse(answer); // applies the rest of the answer
        onEnded();
    };

    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = onAnswer, .onFailed = [onAnswer] { onAnswer({}); }});
}

// -- quests

// Called when the player's quests have changed. Sends all quests to the game server. They are added to the command just before it
// is sent, because they may change again while it is waiting in the queue.
void Connection::questsAll() {
    const auto upload = QuestUpload::create();
    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = [upload](const rt::Value& answer) { upload->applyAnswer(answer); }});
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest || QuestUpload::isQueued()) return;
    const bool hasUnsentChanges = load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean();
    if (hasUnsentChanges) questsAll();
}

// -- other commands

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

} // namespace hollyfen
