#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "level/BubbleMain.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/ServerAnswer.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

using Quests = QuestMobileLocalStorage;

// Adds a used booster to `unreportedUses`, the boosters that the server still has. Call the returned function to remove it again.
// `unreportedUses` must still exist then.
OneTimeCallback rememberUse(std::vector<int>& unreportedUses, int id) {
    unreportedUses.push_back(id);
    return OneTimeCallback([&unreportedUses, id] { unreportedUses.erase(std::ranges::find(unreportedUses, id)); });
}

// While the game reports the use of a booster, it postpones the player's tap on another booster. `updBoosterAfterBuy_` then
// handles this tap later.
void startPostponingTaps() {
    Connection::updBoosterIsProcessing_ = true;
    Connection::updBoosterAfterBuy_ = {}; // nothing is postponed yet
}

void handlePostponedTap() {
    Connection::updBoosterIsProcessing_ = false;
    const OwnedCallback<> handleTap = std::exchange(Connection::updBoosterAfterBuy_, {});
    if (handleTap) handleTap();
}

// Removes one booster from the player's save. Returns false if the save does not contain this booster.
bool removeFromSave(int id) {
    const rt::Value save = Connection::load(); // not a copy: `spendBooster` changes the player's save
    const bool wasInSave = SaveRecord::spendBooster(save, id);
    Connection::save(save);
    Connection::parseResponse(SaveRecord::selectMembers(save, {"user_boosters"}).copy()); // updates the screen
    return wasInSave;
}

// An upload of the quests that is running or waiting in the queue. As long as this object exists, `uploadQuestsIfNeeded` does not
// start another upload. Only the callback of the upload's command owns this object, so the object is destroyed together with the
// command.
class QuestUpload {
public:
    static std::shared_ptr<const QuestUpload> create() {
        const auto upload = std::make_shared<const QuestUpload>();
        newestUpload_ = upload;
        return upload;
    }
    static bool isQueued() { return !newestUpload_.expired(); }
    // Must be called when the server has stored the quests. If they have changed again since this upload was created, a newer
    // upload follows, and this function does nothing.
    void markQuestsAsSent() const {
        const bool isNewest = newestUpload_.lock().get() == this;
        if (!isNewest) return;
        rt::Value save = Connection::load(); // not a copy
        save.remove(Quests::UNSENT_CHANGES_KEY);
    }

private:
    static inline std::weak_ptr<const QuestUpload> newestUpload_;
};

} // namespace

// A booster that the player has used. The game has removed it from the save on this device, and the game server must remove it
// from the player's account, too.
struct Connection::BoosterUse {
    // `wasInSave`: false if the save did not contain the booster. The game then assumes that the server does not have it either.
    static BoosterUse create(int id, bool wasInSave) {
        const std::string network = PellSocApi::network();
        return {id, network, wasInSave ? rememberUse(unreportedBoosterUses[network], id) : OneTimeCallback(nullptr)};
    }

    // Called when the server has answered the report about this use, or if it does not answer.
    void applyAnswer(ServerAnswer& answer) const {
        // If the server has removed the booster, its answer contains the player's remaining boosters. Copy them into the save.
        const bool hasServerRemovedBooster = answer.data.has("user_boosters");
        if (hasServerRemovedBooster) forgetUse();
        const bool isSaveUpdated = answer.applyIfContains({"user_boosters"});
        if (!isSaveUpdated) reportWithNextCommand();
    }
    void reportWithNextCommand() const {
        uploadSaveWithNextCommand(network); // before `forgetUse`, because it stores which boosters the server still has
        forgetUse();
    }

    int id;
    std::string network;
    OneTimeCallback forgetUse; // until this function is called, the game remembers that the server still has the booster
};

// Called when the player uses a booster, an item that helps in a level. Removes it from the save, and asks the game server to
// remove it from the account. Then calls `callback`, with false if the server has refused this. The booster is used up even then.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    const SaveTransaction together; // writes all changes of this function to the disk in one step

    // If the player taps another booster before the server has answered, handle this tap only after the answer.
    startPostponingTaps();
    const auto onEnded = [callback](bool isAccepted) {
        callback(isAccepted);
        handlePostponedTap();
    };

    // Remove the booster from the save on this device, and then from the account.
    const bool isGuest = PellSocApi::isNO();
    const bool wasInSave = removeFromSave(idBooster);
    if (isGuest) {
        uploadSaveWithNextCommand(); // a guest has no account, but the server keeps a copy of their save
        onEnded(true);
    } else {
        reportBoosterUse(BoosterUse::create(idBooster, wasInSave), onEnded);
    }

    // Count the use for the statistics and for the player's quests.
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// The player has used a booster, and the game has removed it from the save on this device. Asks the game server to remove it from
// the player's account, too. Then calls `onEnded`, with false if the server has refused this.
void Connection::reportBoosterUse(const BoosterUse& use, std::function<void(bool isAccepted)> onEnded) {
    // Called when the server has answered, or if it does not answer.
    const auto onAnswer = [use, onEnded](ServerAnswer& answer) {
        use.applyAnswer(answer); // if the account still contains the booster, the next command removes it
        onEnded(!answer.isRefusal);
    };

    askServerIfReachable(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", use.id}}), onAnswer, {.usedBooster = use.id});
}

// Called if the game has reported the use of a booster, and the server has not confirmed this. Reports the same use again.
//
// If the server receives both reports, it removes two boosters, although the player has used only one. So the game ignores the
// number of boosters in the answer, and corrects the server's number with the next command.
void Connection::reportBoosterUseAgain(int idBooster, OwnedCallback<> onEnded) {
    const bool isGuest = PellSocApi::isNO(); // a guest has no account on the server
    if (!isOnline() || isGuest) return onEnded();

    // The save contains the right number of boosters. `network` selects this save, because the player may log in to another
    // social network before the server has answered.
    const auto correctServer = [network = PellSocApi::network()] { uploadSaveWithNextCommand(network); };

    // Called when the server has answered.
    const auto answered = [correctServer, onEnded](rt::Value answer) {
        answer.remove("user_boosters"); // this number may be wrong
        correctServer();
        parseResponse(answer); // applies the rest of the answer
        onEnded();
    };

    // Called if the server does not answer.
    const auto failed = [correctServer, onEnded] {
        correctServer();
        onEnded();
    };

    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = answered, .onFailed = failed, .usedBooster = idBooster});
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

// Called when the player's quests have changed. Sends all quests to the game server.
void Connection::questsAll() {
    // Called when the server has answered.
    const auto answered = [upload = QuestUpload::create()](const rt::Value& answer) {
        const bool isAccepted = !answer["error"].exists();
        if (isAccepted) upload->markQuestsAsSent(); // otherwise, the game sends them again before its next command
        parseResponse(answer);                      // handles the rest of the answer
    };

    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered}); // this command always contains the player's quests
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest || QuestUpload::isQueued()) return;
    const bool hasUnsentChanges = load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean();
    if (hasUnsentChanges) questsAll();
}

} // namespace hollyfen
